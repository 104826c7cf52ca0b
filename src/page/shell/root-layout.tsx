import type { ReactNode } from 'react'
import { ErrorBoundary } from '../controls/failures/error-boundary'
import { InitializeUiPreferences } from '../preferences/initialize'

/** What is drawn into the body of the one document. */
export function RootLayout({ children }: { children: ReactNode }) {
  return (
    <>
      <InitializeUiPreferences />
      <ErrorBoundary>{children}</ErrorBoundary>
    </>
  )
}
