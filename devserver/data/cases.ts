/** Creates the planned cases with everything that belongs to them: people, kits, usage, notes, shipments and POs. */
import { CASE_STATUS_CODE } from '../../src/core/enums.ts';
import { loanerBankBranchId } from './branches.ts';
import type { CasePlan } from './casePlans.ts';
import type { CatalogItem } from './catalog.ts';
import { loanerBankShippingMethods, shippingMethods } from './codes.ts';
import { addDays, localMinuteText } from './dateTexts.ts';
import { firstNames, lastNames } from './names.ts';
import type { Physician } from './physicians.ts';
import { photos, signaturePicture } from './pictures.ts';
import { blankAddressId, type Hospital, trunkId } from './places.ts';
import { procedures, systemsById } from './products.ts';
import { Random } from './random.ts';
import { addRarePrices } from './rarePrices.ts';
import {
  createEmptyCase,
  type Kit,
  type KitItem,
  type Note,
  type Shipment,
  type SurgicalCase,
  type UsageLine,
} from './surgicalCase.ts';
import { fullName, type User } from './users.ts';

/**
 * Everything that must exist before the cases. The cases refer to users, hospitals and physicians
 * by id, but their kits contain the catalog items themselves.
 */
interface CaseSurroundings {
  readonly today: Date;
  readonly users: readonly User[];
  readonly hospitals: readonly Hospital[];
  readonly physicians: readonly Physician[];
  readonly catalog: readonly CatalogItem[];
}

/**
 * The id of a case is this number plus the position of its plan.
 */
const firstCaseId = 2101;
const hour = 3_600_000;

const noteTexts = [
  'Patient has a nickel allergy; bring the coated components.',
  'Surgeon asks for the long stems as well, "just in case".',
  'Theatre 4 moved to the second floor. Use the service lift, the one behind Café Écluse.\nAsk for Ruth.',
  "Kit checked with O'Rourke, one driver missing.",
];

/**
 * Keeps the order of the list within each group. A key without members has no group, so callers
 * have to expect undefined.
 */
function groupBy<K, T>(list: readonly T[], key: (member: T) => K): Map<K, T[]> {
  const groups = new Map<K, T[]>();
  for (const member of list) {
    const group = groups.get(key(member));
    if (group) group.push(member);
    else groups.set(key(member), [member]);
  }
  return groups;
}

/** Creates the cases one after another. `lastIds` ensures that no id is used twice. */
class CaseMaker {
  /**
   * Shared by all cases, so the values depend on the order of the draws. An additional draw or
   * plan changes everything that is created after it.
   */
  private readonly random = new Random(7);
  /**
   * The key 0 contains the items that belong to no product system.
   */
  private readonly itemsOfSystem: Map<number, CatalogItem[]>;
  private readonly hospitalsOfBranch: Map<number, Hospital[]>;
  private readonly physiciansOfBranch: Map<number, Physician[]>;
  private readonly looseItems: readonly CatalogItem[];
  /**
   * The ranges begin far apart, so that ids of different kinds do not meet. `other` is shared by
   * loaner bank requests, shipments, invoices and photos. `addRareThings` takes fixed ids from
   * 190,000 for kit items and from 790,001 for shipments, so the counters have to stay below
   * these.
   */
  private readonly lastIds = { kit: 20_000, kitItem: 100_000, usage: 400_000, note: 600_000, other: 700_000 };

  constructor(private readonly around: CaseSurroundings) {
    this.itemsOfSystem = groupBy(around.catalog, (item) => item.productSystemId);
    this.looseItems = (this.itemsOfSystem.get(0) ?? []).filter((item) => !item.capItem);
    this.hospitalsOfBranch = groupBy(around.hospitals, (hospital) => hospital.branchId);
    this.physiciansOfBranch = groupBy(around.physicians, (physician) => physician.branchId);
  }

  /**
   * Creates one case in the order of its real progress. The order of the steps matters, because
   * each reads what an earlier one has stored: kits are made from the requested systems, the
   * shipment lists the kits, and the usage takes items from the kits.
   */
  make(plan: CasePlan, index: number): SurgicalCase {
    const { random } = this;
    const { today, users } = this.around;
    const salesRep = users.find((user) => user.userId === plan.salesRepId);
    if (!salesRep) throw new Error(`No user ${plan.salesRepId} for a planned case.`);
    // The branch is chosen first, because hospital, physician and shipping method have to match
    // it. So each branch of a sales representative needs at least one hospital.
    const branchId = random.pick(salesRep.branchIds);
    const hospital = random.pick(this.hospitalsOfBranch.get(branchId) ?? []);
    const procedure = random.pick(procedures.filter(({ active }) => active));
    // Count from midnight, so that the times are the same after a restart on the same day.
    const modified = new Date(today).setHours(0, 0, 0, 0) - random.integer(2, 60) * hour;
    // The empty case comes first, so that the entries after it replace its defaults. Physicians of
    // branch 0 can be chosen in every branch.
    const surgicalCase: SurgicalCase = {
      ...createEmptyCase(firstCaseId + index, modified),
      ...this.makePatient(index),
      branchId,
      statusId: plan.statusId,
      salesRepId: plan.salesRepId,
      coverageRepId: plan.coverageRepId,
      hospitalId: hospital.id,
      physicianId: random.pick([
        ...(this.physiciansOfBranch.get(branchId) ?? []),
        ...(this.physiciansOfBranch.get(0) ?? []),
      ]).id,
      procedureId: procedure.id,
      surgeryTime: surgeryTime(today, plan),
      notes: this.makeNotes(salesRep, modified),
    };
    // The comparisons below use the state as a number, so they depend on the numeric order of
    // `CASE_STATUS_CODE`.
    const progress = plan.statusId;
    if (progress === CASE_STATUS_CODE.CANCELLED) surgicalCase.cancelTypeId = random.integer(1, 23);
    // Reconciled cases get no systems here. `finish` then fills their usage with loose items.
    if (progress !== CASE_STATUS_CODE.RECONCILED) this.requestSystems(surgicalCase, procedure.categoryIds);
    if (progress === CASE_STATUS_CODE.NEW) this.requestExtras(surgicalCase);
    if (progress >= CASE_STATUS_CODE.KITS_ASSIGNED && progress <= CASE_STATUS_CODE.CHECKED_IN)
      this.assignKits(surgicalCase, salesRep);
    // This has to follow `assignKits`, because the shipment copies the names of the kits.
    if (progress >= CASE_STATUS_CODE.SHIPPED && progress <= CASE_STATUS_CODE.CHECKED_IN) {
      surgicalCase.shipments.push(this.makeShipment(surgicalCase));
    }
    // A reconciled case can lie before or after its surgery, so the day decides: one planned for
    // today stays without usage, one from yesterday gets it. For the other states, the number is
    // enough.
    const isOver =
      progress === CASE_STATUS_CODE.RECONCILED ? plan.day < 0 : progress >= CASE_STATUS_CODE.RETURNED;
    // Cancelled cases are excluded explicitly, because the comparison by number alone does not
    // rule them out.
    if (isOver && progress !== CASE_STATUS_CODE.CANCELLED) this.finish(surgicalCase, hospital, salesRep);
    return surgicalCase;
  }

  /**
   * Counts up before it returns, so the first kit has the id 20,001.
   */
  private nextId(kind: keyof CaseMaker['lastIds']): number {
    this.lastIds[kind] += 1;
    return this.lastIds[kind];
  }

  private makePatient(index: number) {
    const { random } = this;
    const age = random.integer(38, 91);
    const born = addDays(this.around.today, -365 * age - random.integer(1, 300));
    // Month and day with two digits each, followed by the year below: March 7, 1950 becomes
    // 03071950. `getMonth` counts from 0.
    const birthDate = [born.getMonth() + 1, born.getDate()]
      .map((part) => String(part).padStart(2, '0'))
      .join('');
    // The gaps depend on the position, not on chance, so they occur in every sample that is long
    // enough. The cases at positions 5, 11 and so on have no patient name, and only every third
    // case has a reference, such as REF-4003 at position 3.
    return {
      patient: index % 6 === 5 ? '' : `${random.pick(firstNames).charAt(0)}. ${random.pick(lastNames)}`,
      birthDate: `${birthDate}${born.getFullYear()}`,
      age,
      sex: random.pick(['Male', 'Female']),
      revisionSurgery: random.pick<0 | 1 | null>([0, 0, 1, null]),
      revisionChoiceId: 1,
      caseReference: index % 3 ? '' : `REF-${4000 + index}`,
    };
  }

  /**
   * The notes are 3, 2 and 1 hours older than the last change of the case, so they are sorted by
   * time and none is newer than the case.
   */
  private makeNotes(author: User, modified: number): Note[] {
    return this.random.some(noteTexts, this.random.integer(0, 3)).map((text, index) => ({
      id: this.nextId('note'),
      text,
      author: fullName(author),
      writtenAt: modified - (3 - index) * hour,
    }));
  }

  /**
   * Offers only systems from the categories of the procedure. If there are none, the case gets no
   * kits for systems either.
   */
  private requestSystems(surgicalCase: SurgicalCase, categoryIds: readonly number[]): void {
    const offered = [...systemsById.values()].filter((system) => categoryIds.includes(system.category.id));
    surgicalCase.systems = this.random.some(offered, this.random.integer(1, 2)).map((system) => ({
      productSystemId: system.id,
      categoryId: system.category.id,
      quantity: 1,
    }));
  }

  private requestExtras(surgicalCase: SurgicalCase): void {
    const { random } = this;
    // Replaces the time at the end by 06||00 on the day of the surgery. Only the length of the
    // sample text counts, six characters. The planned surgeries of new cases begin at 07:00 or
    // later, so the delivery comes before them.
    const arriveByDate = `${surgicalCase.surgeryTime.slice(0, -'07||30'.length)}06||00`;
    const shipToAddressId = blankAddressId(surgicalCase.branchId);
    const attention = "Central sterile, O'Rourke";
    surgicalCase.requestedItems = random.some(this.looseItems, random.integer(0, 3)).map((item) => ({
      item,
      quantity: random.integer(1, 4),
    }));
    if (random.chance(0.5)) {
      // Each branch needs a shipping method of its own, from which one is picked here.
      const own = shippingMethods.filter((method) => method.branchId === surgicalCase.branchId);
      const shippingMethodId = random.pick(own).id;
      surgicalCase.shippingInstructions = { shipToAddressId, attention, arriveByDate, shippingMethodId };
    }
    // The branch that owns the loaner bank does not borrow from itself. The chance is drawn before
    // the branch is compared, so the draw takes place in every branch.
    if (random.chance(0.3) && surgicalCase.branchId !== loanerBankBranchId) {
      surgicalCase.loanerBankRequest = {
        id: this.nextId('other'),
        shipToAddressId,
        attention,
        arriveByDate,
        shippingMethodId: random.pick(loanerBankShippingMethods).id,
        productSystemIds: surgicalCase.systems.map((system) => system.productSystemId),
      };
    }
  }

  /**
   * Creates one kit for each requested system, in the trunk that the sales representative has for
   * this branch.
   */
  private assignKits(surgicalCase: SurgicalCase, salesRep: User): void {
    const locationId = trunkId(salesRep, surgicalCase.branchId);
    // The kits follow the state of their case, but only up to 6.
    const statusId = Math.min(surgicalCase.statusId, 6);
    const kits = surgicalCase.systems.map(({ productSystemId }): Kit => {
      // The name ends with the last three digits of the id without leading zeros, so kit 20,001 is
      // called "Kit 1". The names can repeat after 1000 kits; only the id is unique.
      const id = this.nextId('kit');
      return {
        id,
        name: `${systemsById.get(productSystemId)?.code} Kit ${id % 1000}`,
        locationId,
        statusId,
        assignmentStatusId: 1,
        items: this.fillKit(this.itemsOfSystem.get(productSystemId) ?? [], 12),
      };
    });
    if (this.random.chance(0.3)) {
      // Loose items are sent in a temporary kit for this case.
      const id = this.nextId('kit');
      const items = this.fillKit(this.looseItems, 2);
      kits.push({ id, name: `TEMP-${surgicalCase.id}`, locationId, statusId, assignmentStatusId: 1, items });
    }
    surgicalCase.kits = kits;
  }

  /**
   * Every fourth id gets an RFID, which is derived from it: item 100,004 gets 300100004. The
   * others have an empty text.
   */
  private fillKit(offered: readonly CatalogItem[], count: number): KitItem[] {
    return this.random.some(offered, count).map((item) => {
      const id = this.nextId('kitItem');
      return {
        id,
        item,
        lotCode: `L${this.random.integer(1000, 9999)}${this.random.pick(['A', 'B', 'C'])}`,
        rfid: id % 4 ? '' : String(300_000_000 + id),
      };
    });
  }

  /**
   * Only a case in the state SHIPPED is still on its way. In all later states that get a shipment,
   * it has been received.
   */
  private makeShipment(surgicalCase: SurgicalCase): Shipment {
    const shipmentId = this.nextId('other');
    const carriers = shippingMethods.filter((method) => method.branchId === surgicalCase.branchId);
    return {
      shipmentId,
      shipmentCarrierId: this.random.pick(carriers).id,
      shipmentStatus: surgicalCase.statusId === CASE_STATUS_CODE.SHIPPED ? 'Shipped' : 'Received',
      kitsShipped: surgicalCase.kits.map((kit) => kit.name),
      trackingURL: 'https://tracking.swiftline.example/?number=',
      trackingNumber: `SW${shipmentId}`,
      countryCode: 'US',
    };
  }

  /** Adds what follows after the surgery: the usage, its signatures, and the hospital's POs. */
  private finish(surgicalCase: SurgicalCase, hospital: Hospital, salesRep: User): void {
    const { random } = this;
    // Choose from the items of all kits together, so that each usage line can keep the id, lot and
    // RFID of the item in its kit.
    const fromKits = random.some(
      surgicalCase.kits.flatMap((kit) => kit.items),
      5,
    );
    // Without kits, three loose items are used instead of one, so that the usage is not empty.
    const loose = random.some(this.looseItems, fromKits.length ? 1 : 3);
    surgicalCase.usage = [
      ...fromKits.map(({ id, item, lotCode, rfid }) =>
        this.useItem(item, { kitItemId: id, lotCode, rfid }, hospital),
      ),
      ...loose.map((item) => this.useItem(item, { kitItemId: 0, lotCode: 'L77', rfid: '' }, hospital)),
    ];
    const isClosed = surgicalCase.statusId === CASE_STATUS_CODE.CLOSED;
    surgicalCase.usageStatus = isClosed ? 2 : 1;
    surgicalCase.usageTimestamp = String(surgicalCase.modified);
    if (isClosed) surgicalCase.invoiceId = this.nextId('other');
    // Read from the usage, so this has to follow its creation. Only companies whose items were
    // used get an order.
    const companyIds = new Set(surgicalCase.usage.map((line) => line.companyId));
    // Half of the finished cases have no PO yet, so that the list of cases with missing POs is not empty.
    const isOrdered = isClosed || random.chance(0.5);
    surgicalCase.purchaseOrder = isOrdered ? `PO-${surgicalCase.id}` : '';
    // A company without a PO is entered with an empty text, so that it can still be recognised as
    // missing. Otherwise the number is composed of case and company, such as PO-2101-9.
    for (const companyId of [...companyIds].sort()) {
      surgicalCase.companyOrders.set(companyId, isOrdered ? `PO-${surgicalCase.id}-${companyId}` : '');
    }
    surgicalCase.salesRepSignature = { name: fullName(salesRep), picture: signaturePicture };
    if (random.chance(0.7))
      surgicalCase.accountSignature = { name: 'R. Hartwell', picture: signaturePicture };
    surgicalCase.photos = random.some(photos, random.integer(0, 3)).map((photo) => ({
      id: this.nextId('other'),
      ...photo,
    }));
  }

  /**
   * Turns an item into a usage line. A `kitItemId` of 0 marks an item that came from no kit, and
   * this also decides the type.
   */
  private useItem(
    item: CatalogItem,
    origin: Pick<UsageLine, 'kitItemId' | 'lotCode' | 'rfid'>,
    hospital: Hospital,
  ): UsageLine {
    // The price is 90 percent of the list price, rounded to cents: 19.99 * 90 = 1799.1 becomes
    // 1799, then 17.99. A hospital without addresses gets 0 for them.
    return {
      id: this.nextId('usage'),
      kitItemId: origin.kitItemId,
      lotCode: origin.lotCode,
      rfid: origin.rfid,
      catalog: item.catNum,
      description: item.description,
      quantity: 1,
      shipTo: hospital.shipAddresses[0] ?? 0,
      replenishTo: hospital.replAddresses[0] ?? 0,
      listPrice: item.price,
      price: Math.round(item.price * 90) / 100,
      priceException: 0,
      contractName: 'Standard agreement',
      notes: '',
      replenishmentMethod: 31,
      type: origin.kitItemId ? 1 : 2,
      companyId: item.companyId,
      currencyCode: hospital.currencyCode,
      capTypeId: 0,
    };
  }
}

function surgeryTime(today: Date, { day, time }: CasePlan): string {
  const [hours = 0, minutes = 0] = time.split(':').map(Number);
  // Add the days first and set the time afterwards, so that the surgery keeps its local time even
  // if the clocks change in between.
  const start = addDays(today, day);
  start.setHours(hours, minutes, 0, 0);
  return localMinuteText(start);
}

/**
 * Adds rare things that developers should see: a kit with more than one page of items, a cancelled shipment, and a
 * shipment without a tracking number.
 */
function addRareThings(surgicalCase: SurgicalCase): void {
  // Only the first kit and the first shipment are used as models. Without either of them, the case
  // stays as it is.
  const [kit, ...otherKits] = surgicalCase.kits;
  const [shipment] = surgicalCase.shipments;
  if (!kit || !shipment) return;
  // Repeats the items of the kit in turn: with 12 items, number 12 is like number 0 again. The kit
  // therefore needs at least one item. Ids and lots are new, and the RFID is cleared, so that no
  // two items share one.
  const more = Array.from({ length: 110 }, (_, index) => {
    const like = kit.items[index % kit.items.length] as KitItem;
    return { ...like, id: 190_000 + index, lotCode: `M${1000 + index}`, rfid: '' };
  });
  // The original items stay in front with their ids, so usage lines that refer to them remain
  // valid.
  surgicalCase.kits = [{ ...kit, items: [...kit.items, ...more] }, ...otherKits];
  surgicalCase.shipments.push(
    { ...shipment, shipmentId: 790_001, shipmentStatus: 'Canceled', trackingNumber: 'SW790001' },
    { ...shipment, shipmentId: 790_002, shipmentStatus: 'Scheduled', trackingNumber: '' },
  );
}

export function createCases(
  plans: readonly CasePlan[],
  surroundings: CaseSurroundings,
): Map<number, SurgicalCase> {
  // One maker creates all cases, because its counters keep the ids unique.
  const maker = new CaseMaker(surroundings);
  const cases = plans.map((plan, index) => maker.make(plan, index));
  const shipped = cases.find(({ kits, shipments }) => kits.length > 0 && shipments.length > 0);
  if (shipped) addRareThings(shipped);
  // Search before the usage is locked below. A locked case has the status 2 and would not be
  // found.
  const used = cases.find(({ usageStatus }) => usageStatus === 1);
  if (used) addRarePrices(used);
  // Lock the usage of one case that is not closed: the company has already reordered the used items.
  const checkedIn = cases.find(({ statusId }) => statusId === CASE_STATUS_CODE.CHECKED_IN);
  // This replaces the 1 that `finish` has set, so it has to come after all cases are created.
  if (checkedIn) checkedIn.usageStatus = 2;
  // The map keeps the order of the plans.
  return new Map(cases.map((surgicalCase) => [surgicalCase.id, surgicalCase]));
}
