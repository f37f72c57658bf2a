/** The users who can sign in at the sample company. All passwords are "Secret12" until a test changes them. */
import { branches } from './branches.ts';
import { firstNames, lastNames } from './names.ts';

export interface User {
  readonly userName: string;
  password: string;
  readonly userId: number;
  readonly firstName: string;
  readonly lastName: string;
  /** 1 is a sales representative, 8 a technical representative. The first role decides which reports the user sees. */
  roles: number[];
  readonly branchIds: readonly number[];
  /** The id of the representative's own record. 0 for users who are not sales representatives. */
  readonly salesRepRecordId: number;
  build: string;
  required: string;
  /** If undefined, the password was set a month before the day on which the sample begins. */
  pswdLastSet?: string;
  country: string;
  language: string;
  variant: string;
}

const common = {
  password: 'Secret12',
  build: '24.12.0',
  required: 'N',
  country: 'US',
  language: 'en',
  variant: 'north',
};

export function createUsers(): User[] {
  return [
    {
      ...common,
      userName: 'rep7',
      userId: 1007,
      firstName: 'Maya',
      lastName: 'Vandermeulen',
      roles: [1],
      branchIds: [21, 22],
      salesRepRecordId: 507,
    },
    {
      ...common,
      userName: 'rep8',
      userId: 1008,
      firstName: 'Bartholomew',
      lastName: "Featherstonehaugh-O'Rourke",
      roles: [1, 8],
      branchIds: [21, 23],
      salesRepRecordId: 508,
    },
    {
      ...common,
      userName: 'lead2',
      userId: 1002,
      firstName: 'José',
      lastName: 'Gómez',
      roles: [8, 1],
      branchIds: [22],
      salesRepRecordId: 502,
    },
    {
      ...common,
      userName: 'tech4',
      userId: 1004,
      firstName: 'Priya',
      lastName: 'Raghunathan',
      roles: [8],
      branchIds: [21, 22, 23],
      salesRepRecordId: 0,
    },
    {
      ...common,
      userName: 'office3',
      userId: 1003,
      firstName: 'Hollis',
      lastName: 'Carrow',
      roles: [2],
      branchIds: [21],
      salesRepRecordId: 0,
    },
  ];
}

export function fullName({ firstName, lastName }: User): string {
  return `${firstName} ${lastName}`;
}

/** Creates more sales representatives, for the large company. */
export function createMoreSalesReps(count: number): User[] {
  return Array.from({ length: count }, (_, index) => ({
    ...common,
    userName: `rep${101 + index}`,
    userId: 1101 + index,
    firstName: firstNames[index % firstNames.length] ?? '',
    lastName: lastNames[(index * 3) % lastNames.length] ?? '',
    roles: [1],
    branchIds: [branches[index % branches.length]?.branchId ?? 0],
    salesRepRecordId: 601 + index,
  }));
}

export function isSalesRep(user: User): boolean {
  return user.salesRepRecordId > 0;
}

/** True if the user works in the branch. Branch 0 means every branch. */
export function worksIn(user: User, branchId: number): boolean {
  return branchId === 0 || user.branchIds.includes(branchId);
}
