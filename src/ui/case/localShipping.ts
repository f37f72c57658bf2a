/** Draws the shipping rows for kits from the case's own branch. None of the rows is required. */
import type { TemplateResult } from 'lit-html';
import { changeCase, type OpenCase } from '../../bl/case/openCase.ts';
import type { ShippingLists } from '../../bl/case/shippingLists.ts';
import { localPages, shippingRows } from './shippingRows.ts';

export const localShippingRows = (
  openCase: OpenCase,
  { addresses, localMethods }: ShippingLists,
): TemplateResult =>
  shippingRows(openCase, {
    values: openCase.record.shippingInstructions ?? {},
    addresses,
    methods: localMethods,
    pages: localPages,
    labels: 'lbl_local',
    ids: {
      shipTo: 'btnLocalShipTo',
      shipVia: 'btnLocalShipVia',
      arriveBy: 'localArriveBy',
      arriveByValue: 'txtLocalArriveBy',
      attention: 'txtLocalAttention',
    },
    onChange: (values) =>
      changeCase(openCase, { shippingInstructions: { ...openCase.record.shippingInstructions, ...values } }),
  });
