import encodeQR from 'qr'

interface QrCodeProps {
  text: string
  /** What the code is for, read aloud in its place. */
  label: string
  /** In pixels, the quiet zone included. */
  width: number
  /** The white edge by which cameras find the code, in modules. */
  quietZone: number
}

/** Black on white in every theme: cameras read nothing else as surely. */
export function QrCode({ text, label, width, quietZone }: QrCodeProps) {
  const modules = encodeQR(text, 'raw', { ecc: 'medium', border: quietZone })
  const size = modules.length
  const dark = modules.flatMap((row, y) => row.flatMap((on, x) => (on ? `M${x} ${y}h1v1h-1z` : [])))
  return (
    <svg
      role="img"
      aria-label={label}
      width={width}
      height={width}
      viewBox={`0 0 ${size} ${size}`}
      shapeRendering="crispEdges"
    >
      <path fill="#fff" d={`M0 0h${size}v${size}H0z`} />
      <path fill="#000" d={dark.join('')} />
    </svg>
  )
}
