/*
 * Edits the column layout of the details, writing each change straight into the shared
 * DetailColumns. Filling the page takes a snapshot of the layout and of the edit texts; after that
 * each change of a length edit goes through takeLength(), which checks the text, converts it and
 * calls whenSized_. For labels the page also shows how many fit across and down.
 */
#include "designer/sections/columns_page.h"

#include "designer/common/measurement.h"
#include "designer/controls/label_count.h"
#include "dialogs/section-expert.h"
#include "framework/base/number_text.h"
#include "framework/dialogs/number_fields.h"
#include "framework/print/page_margins.h"
#include "platform/window/controls.h"
#include "report/bands/design_limits.h"
#include "report/definition/report_definition.h"

namespace vr {

namespace columns_page {
using namespace format_rows;
using V = SectionLayoutRecord;

using enum sectionColumnsPage::Id;

// Ties the controls of one length to the member of the layout that holds it.
struct Length {
  uint16_t edit, unit;  // the controls of its number, and of the unit behind that
  int32_t V::*twips;
};
// The index of an entry is also its index in accepted_, so both need the same number of entries in
// the same order.
constexpr Length kLengths[] = {{kWidth, kWidthUnit, &V::width},
                               {kHeight, kHeightUnit, &V::height},
                               {kGap, kGapUnit, &V::horizontalGap},
                               {kVerticalGap, kVerticalGapUnit, &V::verticalGap}};
constexpr FormatRow<V> kRows[] = {radio<&V::printingDirection>({kAcross, kDown}),
                                  check<&V::formatGroups>(kFormatGroups)};
}  // namespace columns_page

VSectionLayoutPage::VSectionLayoutPage(const RDReportDefinition& report, DetailColumns& columns,
                                       std::function<void()> whenSized)
    : FormatRowsPage(columns_page::kTemplate),
      report_(report),
      columns_(columns),
      whenSized_(std::move(whenSized)) {
  AddRows(columns.layout, columns_page::kRows);
}

void VSectionLayoutPage::DoDataExchange(CDataExchange& x) {
  FormatRowsPage::DoDataExchange(x);
  // Nothing is left to save here for the lengths, since takeLength() has stored them already.
  if (x.save) return;
  shown_ = columns_.layout;
  for (size_t i = 0; i < accepted_.size(); ++i) {
    const columns_page::Length& length = columns_page::kLengths[i];
    DDX_Measurement(x, length.edit, shown_.*length.twips);
    DDX_MeasurementUnit(x, length.unit);
    accepted_[i] = text(length.edit);
  }
}

void VSectionLayoutPage::UpdateControls() {
  using namespace columns_page;
  FormatRowsPage::UpdateControls();
  // Only labels have a height of their own to edit. They also get the counts, while other columns
  // get the choice about groups instead.
  enable(kHeight, columns_.fixed);
  show(kFormatGroups, !columns_.fixed);
  show({kCountLabel, kCountAcrossLabel, kCountDownLabel, kCountAcross, kCountDown}, columns_.fixed);
  if (!columns_.fixed) return;
  PageMargins margins;
  report_.GetPageMargins(margins);
  setText(kCountAcross, std::to_string(CountLabelsAcross(report_, margins, columns_.layout)));
  setText(kCountDown,
          std::to_string(CountLabelsDown(report_, margins, columns_.layout, /*withoutPageSections=*/false)));
}

intptr_t VSectionLayoutPage::OnMessage(const Msg& m) {
  for (size_t i = 0; i < accepted_.size(); ++i) {
    if (m.key() != command(columns_page::kLengths[i].edit, EN_CHANGE)) continue;
    takeLength(i);
    return 0;
  }
  return FormatRowsPage::OnMessage(m);
}

// An edit that shows again what it was filled with gives that length back, not the rounded one.
void VSectionLayoutPage::takeLength(size_t number) {
  const columns_page::Length& length = columns_page::kLengths[number];
  // A text that is refused leaves the layout as it was. The last accepted text goes along for the
  // check.
  if (!CheckNumericField(*this, length.edit, accepted_[number])) return;
  accepted_[number] = text(length.edit);
  // A text that does not parse as a number counts as length 0.
  int32_t twips = 0;
  if (QMParseNumberLocale(accepted_[number])) {
    twips = shown_.*length.twips;
    CDataExchange x{*this, true};
    DDX_Measurement(x, length.edit, twips);
  }
  // Only the upper end is limited here. The callback below runs for the gaps as well as for width
  // and height.
  columns_.layout.*length.twips = std::min(twips, kLongestDesignLength);
  whenSized_();
}

}  // namespace vr
