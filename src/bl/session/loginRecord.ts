/** Converts the server's answer to a sign-in into the record that the device stores. */
import type { LoginRecord } from '../../database/session/login.ts';

const text = (value: unknown) => (value === undefined || value === null ? '' : String(value));
const joined = (value: unknown) => (Array.isArray(value) ? value.join(',') : text(value));

/** `values`: the result of `signInValues` for this sign-in. The first value is the customer code. */
export function readLoginReply(reply: object, values: readonly string[]): LoginRecord {
  const fields = reply as Readonly<Record<string, unknown>>;
  const { caseIdentifierEnabled: isIdentified } = fields;
  return {
    customer: values[0] ?? '',
    userId: Number.isInteger(fields.userId) ? (fields.userId as number) : text(fields.userId),
    sessionId: text(fields.sessionId),
    parameters: values.join(','),
    build: text(fields.build),
    firstName: text(fields.firstName),
    lastName: text(fields.lastName),
    fullName: text(fields.fullName),
    required: text(fields.required),
    roles: joined(fields.roles),
    salesRepIds: joined(fields.salesRepIds),
    caseIdentifierEnabled: isIdentified === true || ['true', '1'].includes(text(isIdentified)) ? 1 : 0,
    timeZone: text(fields.timeZone),
    blankWarehouseAddressId: text(fields.blankWarehouseAddressId),
    country: text(fields.country),
    language: text(fields.language),
    variant: text(fields.variant),
    localizationURL: text(fields.localizationURL),
    passwordLastSet: text(fields.pswdLastSet),
  };
}

const admittedRoles = { 1: 'salesRep', 8: 'techRep' } as const;
type Role = (typeof admittedRoles)[keyof typeof admittedRoles];

export function admittedRole({ roles }: LoginRecord): Role | undefined {
  for (const role of (roles ?? '').split(',').map(Number)) {
    if (role === 1 || role === 8) return admittedRoles[role];
  }
  return undefined;
}
