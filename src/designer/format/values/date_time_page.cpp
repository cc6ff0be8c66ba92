#include "designer/format/values/date_time_page.h"

namespace vr {

namespace date_time_page {
using namespace format_rows;
using enum DateTimeAttribute;
using V = RDDateTimeFieldFormatInstance;
constexpr FormatRow<V> kRows[] = {
    choice<&V::order>(16728, {21328, 4}).formula(16711, Order, 17),
    text<&V::separator>(16668).formula(16811, Separator, kTextAttribute),
};
}  // namespace date_time_page

void VDateTimeFormatPage::Init(FormatSample& sample, const FormulaOwner& owner) {
  VFormatPage::Init(sample, owner);
  AddRows(sample.field->dateTime, date_time_page::kRows);
}

}  // namespace vr
