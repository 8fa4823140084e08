import { expo } from '../../app.json'

type BuildConfig = {
  supabaseUrl: string
  supabasePublishableKey: string
  /** The host of the legal documents, such as "documents.example". */
  documentHost: string
  /** The release, such as "0.1.0". */
  version: string
}

/** What this build was given; "" where it was given nothing. */
export const buildConfig: BuildConfig = {
  // The bundler replaces exactly these expressions by their values, so they can't be shortened.
  supabaseUrl: (process.env.EXPO_PUBLIC_SUPABASE_URL ?? '').trim(),
  supabasePublishableKey: (process.env.EXPO_PUBLIC_SUPABASE_PUBLISHABLE_KEY ?? '').trim(),
  documentHost: (process.env.EXPO_PUBLIC_DOCUMENT_HOST ?? '').trim(),
  version: expo.version,
}
