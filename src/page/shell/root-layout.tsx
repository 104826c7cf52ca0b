import type { ReactNode } from 'react'
import { InitializeUiPreferences } from '../preferences/initialize'
import { ErrorBoundary } from './error-boundary'

/** What is drawn into the body of the one document. */
export function RootLayout({ children }: { children: ReactNode }) {
  return (
    <>
      <InitializeUiPreferences />
      <ErrorBoundary>{children}</ErrorBoundary>
    </>
  )
}
