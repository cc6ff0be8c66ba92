/*
 * Binds the controls of a page to copies of four groups of options by means of tables, so that
 * loading, showing and saving are left to the base class. Only one row converts its value on the
 * way, and only one change has a consequence here, a message to the user.
 */
#include "designer/options/reporting_page.h"

#include <algorithm>

#include "dialogs/options.h"
#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {

namespace reporting_page {
using namespace format_rows;
using Database = DatabaseOptionsGroup;
using SavedData = SavedDataOptions;

using enum reportingPage::Id;

constexpr FormatRow<Database> kDatabaseRows[] = {
    choice<&Database::ConvertDateTimeOption>(kConvertDateTimeOption, {textId::dateTimeConversions, 3})
        .showsFirstForUnknown(),
    check<&Database::ConvertNullToDefault>(kConvertNullToDefault),
    check<&Database::CountNRecordsBeforeReading>(kCountNRecordsBeforeReading),
    number<&Database::NRecordsThreshold>(kNRecordsThreshold)
        .through([](const Database& v) -> RowValue { return std::max<int32_t>(v.NRecordsThreshold, 0); },
                 [](Database& v, const RowValue& records) {
                   // The row works with an int32_t, although the option is smaller. The getter
                   // above raises a negative number to 0: -1 is shown as 0, and 250 as it is.
                   v.NRecordsThreshold = int16_t(std::get<int32_t>(records));
                 }),
    check<&Database::AlwaysSortLocally>(kAlwaysSortLocally),
    check<&Database::ShowAllHeadersOnDrillDown>(kShowAllHeadersOnDrillDown),
    check<&Database::morePrintEngineErrorMessages>(kMorePrintEngineErrorMessages),
};
constexpr FormatRow<SavedData> kSavedDataRows[] = {
    check<&SavedData::discardSavedDataOnLoad>(kDiscardSavedDataOnLoad),
    check<&SavedData::Use70TextCompatability>(kTextCompatibility),
};
// The page for new reports edits another member of this group, in a copy of its own. Both pages
// can be saved in turn, since each returns only what was changed in it.
constexpr FormatRow<NewReportOptions> kNewReportRows[] = {
    check<&NewReportOptions::SaveThumbnail>(kSaveThumbnail)};
constexpr FormatRow<FormulaEditorOptions> kEditorRows[] = {
    choice<&FormulaEditorOptions::FormulaLanguageSyntax>(kFormulaLanguageSyntax, {textId::syntaxes, 2})
        .showsFirstForUnknown()};
}  // namespace reporting_page

// The saved data options are kept by reference because OnRowChanged reads them. The other groups
// are reached through their rows alone.
VReportingOptionsPage::VReportingOptionsPage()
    : OptionsPage(reporting_page::kTemplate),
      savedData_(AddOptions(GetSavedDataOptions, reporting_page::kSavedDataRows)) {
  AddOptions(GetDatabaseOptions, reporting_page::kDatabaseRows);
  AddOptions(GetFormulaEditorOptions, reporting_page::kEditorRows);
  AddOptions(GetNewReportOptions, reporting_page::kNewReportRows);
}

void VReportingOptionsPage::OnRowChanged(uint16_t control) {
  // Only clearing the box brings the message, ticking it does not. The copy must hold the new
  // state by the time of this call.
  if (control != reporting_page::kTextCompatibility || savedData_.Use70TextCompatability) return;
  QMMessageBoxFmt(this, textId::designerComponentCaption, textId::textCompatibilityWarning,
                  MB_ICONINFORMATION);
}

}  // namespace vr
