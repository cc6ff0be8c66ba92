/*
 * Edits a copy of a report's options, and after OK writes it to the report and tells the caller
 * what follows for the data. A table ties the check boxes to members of the copy: a click changes
 * the copy at once, and UpdateControls shows it again. The two lists go through the data exchange
 * instead. Which boxes are enabled depends on other options, and on what the database answered
 * when the dialog was built.
 */
#include "designer/options/report_options.h"

#include "database/access/opened_database.h"
#include "database/definition/database_definition.h"
#include "designer/controls/dialog_with_help.h"
#include "dialogs/report-options.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/sources/reading_options.h"
#include "text_ids.h"

namespace vr {
namespace {

// The options that the dialog edits. Options that it does not show keep their values.
struct EditedReportOptions : DBReportOptions {
  // Three of the options are not among the database options. They are joined with them here, so
  // that one object can be copied and compared, and one type of member pointer reaches them all.
  explicit EditedReportOptions(const RDReportDefinition& report)
      : DBReportOptions(report.GetDatabaseOptions()),
        groupOnServer(report.GetPerformGroupingOnServer()),
        showAllHeaders(report.GetShowAllHeadersOnDrillDown()),
        alwaysSortLocally(report.settings.alwaysSortLocally) {}
  // The comparison includes the base, so a difference in any of the database options counts as
  // well.
  bool operator==(const EditedReportOptions&) const = default;

  bool groupOnServer, showAllHeaders, alwaysSortLocally;
};
using Edited = EditedReportOptions;

struct ReportOptionCheck {
  uint16_t button;
  bool Edited::*option;
  bool inverted = false;  // The check box is ticked when the option is off.
};
constexpr ReportOptionCheck kReportOptionChecks[] = {
    {reportOptionsDialog::kUseIndexes, &Edited::useIndexForSpeed},
    {reportOptionsDialog::kGroupOnServer, &Edited::groupOnServer},
    {reportOptionsDialog::kAlwaysSortLocally, &Edited::alwaysSortLocally},
    {reportOptionsDialog::kSelectDistinct, &Edited::selectDistinct},
    {reportOptionsDialog::kBrowseDistinct, &Edited::browseDistinct},
    {reportOptionsDialog::kSqlDataCaseSensitive, &Edited::sqlDataCaseSensitive, true},
    {reportOptionsDialog::kConvertNulls, &Edited::convertNullFieldToDefault},
    {reportOptionsDialog::kTranslateDosStrings, &Edited::translateDosStrings},
    {reportOptionsDialog::kTranslateDosMemos, &Edited::translateDosMemos},
    {reportOptionsDialog::kShowAllHeaders, &Edited::showAllHeaders},
    {reportOptionsDialog::kMoreMessages, &Edited::morePrintEngineErrorMessages},
};
// The texts are found by counting on from the first id, so their resources must stay consecutive
// and in this order.
constexpr ChoiceOf<VRConvertDateTimeType> kDateTimeConversions[] = {
    {textId::dateTimeConversions, vrConvertDateTimeToString},
    {textId::dateTimeConversions + 1, vrConvertDateTimeToDate},
    {textId::dateTimeConversions + 2, vrKeepDateTimeType}};
constexpr ChoiceOf<DBReportOptions::PreviewStart> kPreviewStarts[] = {
    {textId::previewSizes, DBReportOptions::PreviewStart::FullSize},
    {textId::previewSizes + 1, DBReportOptions::PreviewStart::FitWidth},
    {textId::previewSizes + 2, DBReportOptions::PreviewStart::FitPage}};

// Whether its server could group if the report used indexes. A server that cannot be asked cannot.
bool mayGroupOnServer(DBDatabaseDefinition& database) {
  bool possible = false;
  // The server is asked only once, but the user may tick the box for indexes later. So the option
  // is on just for the question, and is put back before the result is looked at, also after a
  // failure.
  const bool before = std::exchange(database.options().useIndexForSpeed, true);
  const ErrorCode failure = database.CanGroupOnServer(possible);
  database.options().useIndexForSpeed = before;
  return !failure && possible;
}

bool maySelectDistinct(DBDatabaseDefinition& database) {
  bool possible = false;
  // A question that fails counts as no. The call must stay on the left, as it fills `possible`.
  return !database.ServerCan(SQLCapability::Distinct, possible) && possible;
}

class VReportOptionsDialog : public DialogWithHelp {
 public:
  VReportOptionsDialog(CWnd* parent, RDReportDefinition& report, Edited& options)
      : DialogWithHelp(parent, kTemplate),
        options_(options),
        isMainReport_(!report.GetDocument()->IsSubreport()),
        isConversionFixed_(report.GetDatabaseDefinition().GetOpenedDatabase().HasDocument()),
        serverGroups_(mayGroupOnServer(report.GetDatabaseDefinition())),
        serverSelectsDistinct_(maySelectDistinct(report.GetDatabaseDefinition())) {}

 private:
  using enum reportOptionsDialog::Id;

  void DoDataExchange(CDataExchange& x) override {
    DialogWithHelp::DoDataExchange(x);
    DDX_Choice(x, kConvertDateTimes, options_.convertDateTimeType, kDateTimeConversions);
    DDX_Choice(x, kPreviewStart, options_.previewStart, kPreviewStarts);
  }
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  bool isPossible(uint16_t button) const;

  // The caller's object, which clicks change even if the user cancels afterwards. The caller must
  // then drop it.
  Edited& options_;
  const bool isMainReport_, isConversionFixed_, serverGroups_, serverSelectsDistinct_;
};

// Null conversion is excluded only while grouping is both possible and on: with indexes off, a
// groupOnServer that is still set does not block it. The call to itself goes one step deep, as the
// case of kGroupOnServer asks for no other button.
bool VReportOptionsDialog::isPossible(uint16_t button) const {
  switch (button) {
    case kGroupOnServer: return options_.useIndexForSpeed && serverGroups_;
    case kConvertNulls: return !(isPossible(kGroupOnServer) && options_.groupOnServer);
    case kSelectDistinct: return serverSelectsDistinct_;
    case kMoreMessages: return isMainReport_;
    default: return true;
  }
}

// What is impossible now shows no check mark, but keeps its value for a time when it is possible. Only
// kMoreMessages is shown as it is: a subreport has the option too, but cannot change it.
void VReportOptionsDialog::UpdateControls() {
  for (const ReportOptionCheck& check : kReportOptionChecks) {
    // For the inverted kSqlDataCaseSensitive an option that is on gives true != true, so the box
    // is empty. OnMessage turns the value back in the same way.
    const bool possible = isPossible(check.button), on = options_.*check.option != check.inverted;
    enable(check.button, possible);
    setChecked(check.button, on && (possible || check.button == kMoreMessages));
  }
  enable(kConvertDateTimes, !isConversionFixed_);
}

intptr_t VReportOptionsDialog::OnMessage(const Msg& m) {
  for (const ReportOptionCheck& check : kReportOptionChecks) {
    if (m.key() != command(check.button)) continue;
    options_.*check.option = isChecked(check.button) != check.inverted;
    // isPossible tells which options need or exclude each other.
    if (check.button == kUseIndexes) options_.groupOnServer = false;
    // A click either way clears the null conversion, so it does not return by itself when grouping
    // is switched off again.
    if (check.button == kGroupOnServer) options_.convertNullFieldToDefault = false;
    return 0;
  }
  return DialogWithHelp::OnMessage(m);
}

}  // namespace

std::optional<ChangedReportOptions> RunReportOptionsDialog(CWnd* parent, RDReportDefinition& report) {
  const Edited before(report);
  Edited now = before;
  // Options that were changed and then set back count as unchanged, and the report is not touched.
  if (VReportOptionsDialog(parent, report, now).DoModal() != IDOK || now == before) return {};

  // True if at least one of the given members differs.
  const auto changed = [&](auto... options) {
    return ((now.*options != before.*options) || ...);
  };
  // This must be taken before the report gets the new options, as the comparison at the end needs
  // the old state.
  const std::string readBefore = DescribeReadingOptions(*report.GetDocument());
  // This covers the database options only. The three members that EditedReportOptions adds are
  // handed over one by one below.
  report.GetDatabaseDefinition().options() = now;
  report.settings.alwaysSortLocally = now.alwaysSortLocally;
  report.SetShowAllHeadersOnDrillDown(now.showAllHeaders);
  if (changed(&Edited::morePrintEngineErrorMessages))
    report.SetMorePrintEngineErrorMessages(now.morePrintEngineErrorMessages);
  if (changed(&Edited::groupOnServer)) report.SetPerformGroupingOnServer(now.groupOnServer);
  // The setter has the opposite sense: data that is case sensitive passes false.
  if (changed(&Edited::sqlDataCaseSensitive)) report.SetCaseInsensitiveCompare(!now.sqlDataCaseSensitive);
  return ChangedReportOptions{.verifyDatabase = changed(&Edited::convertDateTimeType),
                              .discardData = DescribeReadingOptions(*report.GetDocument()) != readBefore};
}

}  // namespace vr
