/*
 * Binds the options of the chosen line to check boxes, formula buttons and a colour list through
 * tables of rows. Show() is called for each new line: it drops the rows of the line before, binds
 * the same tables to the new options and refills the page if it has a window. UpdateControls()
 * then fits the controls to what the section's options allow. The columns are the exception, as
 * they belong to the whole report and are shared by reference with the caller.
 */
#include "designer/sections/section_pages.h"

#include "designer/format/colour_combo.h"
#include "dialogs/alerts.h"
#include "dialogs/section-expert.h"

namespace vr {

namespace section_pages {
using namespace format_rows;
using enum SectionOption;
using V = RDSectionOptionsInstance;

using enum sectionPage::Id;
constexpr uint16_t kColorPage = sectionColourPage::kTemplate, kHasColour = sectionColourPage::kHasColour,
                   kColour = sectionColourPage::kColour;
constexpr int32_t kColourResult = 2;  // what the colour's formula must answer (FormulaButtons::Add)

// The option is stored as the row's attribute, and UpdateControls() casts it back to ask whether
// it applies. A row must therefore be given the option that its check box edits.
constexpr auto flag(FormatRow<V> row, uint16_t button, SectionOption option) {
  return row.formula(button, option, kFlagAttribute);
}
constexpr FormatRow<V> kCommonRows[] = {
    check<&V::hideForDrillDown>(kHideForDrillDown),
    flag(check<&V::suppress>(kSuppress), kSuppressFormula, Suppress),
    flag(check<&V::printAtBottomOfPage>(kPrintAtBottomOfPage), kPrintAtBottomOfPageFormula,
         PrintAtBottomOfPage),
    flag(check<&V::newPageBefore>(kNewPageBefore), kNewPageBeforeFormula, NewPageBefore),
    flag(check<&V::newPageAfter>(kNewPageAfter), kNewPageAfterFormula, NewPageAfter),
    flag(check<&V::resetPageNumberAfter>(kResetPageNumberAfter), kResetPageNumberAfterFormula,
         ResetPageNumberAfter),
    flag(check<&V::keepTogether>(kKeepTogether), kKeepTogetherFormula, KeepTogether),
    flag(check<&V::suppressIfBlank>(kSuppressIfBlank), kSuppressIfBlankFormula, SuppressIfBlank),
    flag(check<&V::underlaySection>(kUnderlaySection), kUnderlaySectionFormula, UnderlaySection),
    check<&V::reserveMinimumPageFooter>(kMinimumFooter),
};
constexpr FormatRow<DetailColumns> kColumnRows[] = {check<&DetailColumns::on>(kMultipleColumns)};
constexpr FormatRow<V> kColorRows[] = {
    optionalColour<&V::backColor>(kHasColour, kColour)
        .formula(sectionColourPage::kColourFormula, BackColor, kColourResult)};

// The options that have no formula, and so no attribute in their rows.
constexpr std::pair<uint16_t, SectionOption> kWithoutFormula[] = {{kHideForDrillDown, HideForDrillDown},
                                                                  {kMinimumFooter, ReserveMinimumPageFooter}};
}  // namespace section_pages

VSectionCommonPage::VSectionCommonPage(const FormulaOwner& owner, DetailColumns& columns,
                                       std::function<void()> whenSwitched)
    : FormatRowsPage(section_pages::kTemplate), columns_(columns), whenSwitched_(std::move(whenSwitched)) {
  formulas_.SetOwner(owner);
}

void VSectionCommonPage::Show(RDSectionOptions& options, bool isDetailArea) {
  // UpdateControls() reads options_ without a check for null, so it is set before the page is
  // refilled.
  options_ = &options;
  isDetailArea_ = isDetailArea;
  // Without this, rows bound to the options of the line before would stay and go on writing to
  // them.
  ClearRows();
  AddRows(options, section_pages::kCommonRows);
  AddRows(columns_, section_pages::kColumnRows);
  // A page that has not been opened yet has no controls to fill; binding the rows is enough for
  // it.
  if (*this) UpdateData(false);
}

void VSectionCommonPage::OnRowChanged(uint16_t control) {
  // The switch decides whether there is a Layout page, so the owner must hear of it. Other rows
  // need no more than their own option.
  if (control == section_pages::kMultipleColumns) whenSwitched_();
}

void VSectionCommonPage::UpdateControls() {
  using namespace section_pages;
  FormatRowsPage::UpdateControls();
  for (const FormatRow<V>& row : kCommonRows)
    if (row.formulaButton)
      enable({row.ids[0], row.formulaButton}, options_->Applies(SectionOption(row.attribute)));
  // These two have no formula button to find them by, so the loop above passes them over and they
  // are handled from their own table.
  for (auto [control, option] : kWithoutFormula) enable(control, options_->Applies(option));
  show(kMinimumFooter, options_->Applies(ReserveMinimumPageFooter));
  show(kMultipleColumns, isDetailArea_);
  // For a report of labels the box stays visible but cannot be changed, because its columns are
  // fixed.
  enable(kMultipleColumns, isDetailArea_ && !columns_.fixed);
}

// ---- Color

VSectionColorPage::VSectionColorPage(const FormulaOwner& owner) : FormatRowsPage(section_pages::kColorPage) {
  formulas_.SetOwner(owner);
}

void VSectionColorPage::Show(RDSectionOptions& options) {
  // As on the Common page, the old rows must go before the new options are bound.
  ClearRows();
  AddRows(options, section_pages::kColorRows);
  if (*this) UpdateData(false);
}

// Without a colour, the list shows the one that the section gets first.
void VSectionColorPage::UpdateControls() {
  using namespace section_pages;
  FormatRowsPage::UpdateControls();
  const bool hasColour = isChecked(kHasColour);
  // Only the list changes here, not the option: silver is a preview while the box is unchecked.
  if (!hasColour) control<VColorComboBox>(kColour).SelectColor(kSilver);
  // The base class has had its turn by now, so the list ends up visible but disabled while there
  // is no colour.
  show(kColour, true);
  enable(kColour, hasColour);
}

}  // namespace vr
