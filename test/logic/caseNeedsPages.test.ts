// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { loanerBankPage } from '../../src/ui/case/loanerBank.ts';
import { categoriesPage } from '../../src/ui/case/productCategories.ts';
import { productsPage } from '../../src/ui/case/products.ts';
import { drawn } from './drawn.ts';
import { sampleCase } from './openCaseSample.ts';

const stem = { id: '12', name: 'Stem', categoryId: 9, categoryName: 'Hip', quantity: 2 };

test('shows the product systems without any buttons once kits are assigned', () => {
  const category = { userId: 7, id: 9, name: 'Hip', productSystemIDs: '12,15' };
  // Counts the buttons and selection lists inside the list entries. One of the two systems is
  // already in the case and the other is not, so both kinds of entry are covered.
  const shown = (caseStatusID: number) =>
    drawn(productsPage, {
      openCase: sampleCase({ caseStatusID, productSystems: [stem] }),
      category,
      systems: [stem, { id: 15, name: 'Cup' }],
    }).querySelectorAll('li :is(button, select)').length;
  // With status 2 both systems must lose their controls.
  expect([shown(1), shown(2)]).toEqual([5, 0]);
});

// The page receives categories 8 and 9, but the case has only 9. The page must therefore filter by
// the case when it draws, and not rely on the list it was given.
test('offers only the categories of the current procedure, even if the page still has those of the former one', () => {
  const category = (id: number) => ({ userId: 7, id, name: `Category ${id}`, productSystemIDs: '' });
  const shown = drawn(categoriesPage, {
    openCase: sampleCase({}, { productSystemCategoryIds: [9] }),
    categories: [category(8), category(9)],
  });
  expect([...shown.querySelectorAll('[id^=productCategory]')].map(({ id }) => id)).toEqual([
    'productCategory9',
  ]);
});

test('shows the shipping details for the loaner bank only if the company allows requests to it', () => {
  const { settings } = sampleCase();
  // The two calls differ in this one setting, so nothing else can explain why the shipping details
  // appear or not.
  const hasRequest = (mobileLoanerBankRequests: boolean) =>
    drawn(loanerBankPage, {
      openCase: sampleCase(
        { productSystems: [stem] },
        { settings: { ...settings, mobileLoanerBankRequests } },
      ),
    }).querySelector('#LBshippingDetails') !== null;
  expect([hasRequest(true), hasRequest(false)]).toEqual([true, false]);
});
