/*
 * Gathers the pages for numbers, or for dates and times, into one sheet, and binds them all to the
 * caller's sample. The base class copies that sample before a page can touch it, so a cancel has
 * something to put back.
 */
#include "designer/format/values/custom_sheets.h"

#include "text_ids.h"

namespace vr {

VCustomStyleSheet::VCustomStyleSheet(CWnd* parent, FormatSample& sample, const FormulaOwner& owner)
    : QMPropertySheet(uint16_t(textId::customStyles), parent),
      sample_(sample),
      before_(sample),
      owner_(owner) {}

void VCustomStyleSheet::Add(VFormatPage& page) {
  page.Init(sample_, owner_);
  AddPage(page);
}

void VCustomStyleSheet::OnCancel() {
  sample_ = before_;
  QMPropertySheet::OnCancel();
}

VNumberCustomStyleSheet::VNumberCustomStyleSheet(CWnd* parent, FormatSample& sample,
                                                 const FormulaOwner& owner)
    : VCustomStyleSheet(parent, sample, owner) {
  Add(currencySymbol_);
  Add(number_);
  SetStartPage(number_.templateId());
}

VDateTimeCustomStyleSheet::VDateTimeCustomStyleSheet(CWnd* parent, FormatSample& sample,
                                                     const FormulaOwner& owner)
    : VCustomStyleSheet(parent, sample, owner) {
  const FieldType type = sample.valueType;
  if (type == FieldType::DateTime) Add(dateTime_);
  // Each of these tests rules out the one type that lacks the page, so a DateTime sample passes
  // all three.
  if (type != FieldType::Time) Add(date_);
  if (type != FieldType::Date) Add(time_);
}

}  // namespace vr
