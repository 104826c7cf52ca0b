/** A screen on its stand. */
export const NetworkIcon = () => (
  <svg className="icon" viewBox="0 0 24 24" aria-hidden="true">
    <path d="M4 5h16v11H4zM12 16v4M8 20h8" fill="none" stroke="currentColor" strokeWidth="1.6" />
  </svg>
)
