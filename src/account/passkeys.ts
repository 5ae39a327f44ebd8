import {
  browserSupportsWebAuthn,
  startAuthentication,
  startRegistration,
} from '@simplewebauthn/browser'
import type {
  AuthenticationResponseJSON,
  PublicKeyCredentialCreationOptionsJSON,
  PublicKeyCredentialRequestOptionsJSON,
  RegistrationResponseJSON,
} from '@simplewebauthn/browser'

/** Browsers call it "NotAllowedError" when the pilot closes their prompt. */
async function prompted<T>(prompt: Promise<T>): Promise<T> {
  try {
    return await prompt
  } catch (error) {
    if (error instanceof Error && error.name === 'NotAllowedError') error.name = 'AbortError'
    throw error
  }
}

/** The passkeys of the device. A prompt that the pilot closes fails with an "AbortError". */
export const passkeys = {
  supported: browserSupportsWebAuthn,
  create: (
    optionsJSON: PublicKeyCredentialCreationOptionsJSON,
  ): Promise<RegistrationResponseJSON> => prompted(startRegistration({ optionsJSON })),
  get: (optionsJSON: PublicKeyCredentialRequestOptionsJSON): Promise<AuthenticationResponseJSON> =>
    prompted(startAuthentication({ optionsJSON, useBrowserAutofill: false })),
}
