#include "designer/format/values/date_time_page.h"

#include "dialogs/date-time-format.h"

namespace vr {

namespace date_time_page {
using namespace format_rows;
using enum DateTimeAttribute;
using V = RDDateTimeFieldFormatInstance;
// Four texts from 21328 on; 17 is the kind of the formula's result (FormulaButtons::Add).
constexpr FormatRow<V> kRows[] = {
    choice<&V::order>(dateTimePage::kOrder, {21328, 4}).formula(dateTimePage::kOrderFormula, Order, 17),
    text<&V::separator>(dateTimePage::kSeparator)
        .formula(dateTimePage::kSeparatorFormula, Separator, kTextAttribute),
};
}  // namespace date_time_page

void VDateTimeFormatPage::Init(FormatSample& sample, const FormulaOwner& owner) {
  VFormatPage::Init(sample, owner);
  AddRows(sample.field->dateTime, date_time_page::kRows);
}

}  // namespace vr
