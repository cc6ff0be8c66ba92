// The report's options, and what it tells about itself.
#include "automation/report/report.h"
#include "database/definition/database_definition.h"
#include "formula/host.h"
#include "framework/base/error.h"
#include "platform/base/enum_value.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/definition/verification.h"
#include "report/document/report_document.h"

namespace vr {

RDReportDefinition& CMReport::definition() const {
  return *document()->GetReportDefinition();
}

CMReport& CMReport::main() const {
  return static_cast<CMReport&>(document()->GetMainReport().GetFaces());
}

// Needs a report definition, which it dereferences without a check; SetFormulaSyntax therefore
// asks for one first.
void CMReport::changed(int32_t code) const {
  RecordChange();
  definition().Changed(ChangeCode(code));
}

// ---- How databases are read

// The new type holds also when the tables cannot be verified.
Status CMReport::SetConvertDateTimeType(Ready, VRConvertDateTimeType type) {
  if (!isKnownValue(type)) return E_INVALIDARG;
  // The exchange stores the new type and returns the old one, so an unchanged type ends here
  // without verifying the database.
  if (std::exchange(options().convertDateTimeType, type) == type) return {};
  // The change is announced before the verification, whose failure would otherwise leave the new
  // type unannounced.
  changed(ChangeDatabaseOptions);
  return VerifyDatabase(definition(), {.silently = true});
}

void CMReport::SetCaseInsensitiveSQLData(Ready, bool on) {
  if (on == CaseInsensitiveSQLData()) return;
  RecordChange();
  definition().SetCaseInsensitiveCompare(on);
}

bool CMReport::VerifyOnEveryPrint() const {
  return definition().GetDatabaseDefinition().GetVerifyOnEveryPrint();
}

void CMReport::SetVerifyOnEveryPrint(Ready, bool on) {
  if (on == VerifyOnEveryPrint()) return;
  definition().GetDatabaseDefinition().SetVerifyOnEveryPrint(on);
  changed(ChangeReportOption);
}

void CMReport::SetMorePrintEngineErrorMessages(Ready, bool on) {
  // For a subreport the call is ignored without an error.
  if (document()->IsSubreport() || on == MorePrintEngineErrorMessages()) return;
  definition().SetMorePrintEngineErrorMessages(on);
  changed(ChangeReportOption);
}

Status CMReport::SetFieldMappingType(Ready, VRFieldMappingType type) {
  if (!isKnownValue(type)) return E_INVALIDARG;
  fieldMapping_ = type;
  changed(ChangeReportProperties);
  return {};
}

bool CMReport::PerformGroupingOnServer() const {
  return definition().GetPerformGroupingOnServer();
}

Status CMReport::SetPerformGroupingOnServer(Ready, bool on) {
  if (on == PerformGroupingOnServer()) return {};
  const Result<bool> possible = CanPerformGroupingOnServer();
  // When grouping is merely impossible, the status is 0 and the client sees success; only a failed
  // inquiry returns an error.
  if (possible.status || !possible.value) return possible.status;
  RecordChange();
  // Taken before the switch, so that the comparison below shows whether it affects how records are
  // read. If not, the data stay.
  const std::string before = DescribeReadingOptions(*document());
  definition().SetPerformGroupingOnServer(on);
  // Grouping on the server keeps nulls, which the records that were read may lack.
  return DescribeReadingOptions(*document()) == before ? Status()
                                                       : databaseOptionsChanged(*this, DiscardsData, before);
}

Result<bool> CMReport::CanPerformGroupingOnServer() const {
  // Without this option the answer is no, and the database definition is not asked.
  if (!options().useIndexForSpeed) return false;  // "Use Indexes Or Server For Speed"
  bool possible = false;
  const ErrorCode failure = definition().GetDatabaseDefinition().CanGroupOnServer(possible);
  if (!failure) return possible;
  // A root cause of notImplemented counts as a plain no. Other failures reach the client, since
  // they leave the question open.
  if (QMMakeCurrentError(failure)->GetRootCode() == error::notImplemented) return false;
  return failure;
}

// ---- What the report tells about itself

static SummaryInfo& summaryOf(const ServedBody& body) {
  // The summary is the main report's, so a subreport reads and writes the same texts.
  SummaryInfo* summary = body.document()->GetMainReport().GetSummaryInfo();
  if (!summary) throw std::bad_alloc();
  return *summary;
}

std::string SummaryText::get(const ServedBody& body) const {
  return (summaryOf(body).*read)();
}

Status SummaryText::put(const ServedBody& body, const std::string& text) const {
  (summaryOf(body).*write)(text);
  body.document()->GetMainReport().ApplyDocumentProperties();
  body.RecordChange();
  // The texts belong to the main report, but this notice goes to the definition of the report that
  // the client addressed.
  body.document()->GetReportDefinition()->Changed(ChangeReportProperties);
  return {};
}

void CMReport::SetEnableGeneratingDataForHiddenObject(bool on) {
  // The flag lives in the main report's body, which makes it common to all subreports. The notice
  // goes out from this report, and only if the value differs from before.
  if (std::exchange(main().generatesHiddenData_, on) != on) changed(ChangeReportProperties);
}

bool CMReport::SavePreviewPicture(Idle) const {
  return document()->GetMainReport().savePreview;
}

void CMReport::SetSavePreviewPicture(Ready, bool on) {
  // This goes to the main report too, but without comparing, so putting the same value again also
  // counts as a change.
  document()->GetMainReport().SetSavePreview(on);
  changed(ChangeReportProperties);
}

// ---- The date of printing

static constexpr int32_t kDayOfDateZero = 2415018;                // 1899-12-30
static constexpr DATE kFirstDate = -657434, kLastDate = 2958465;  // the years 100 to 9999

DATE CMReport::PrintDate() const {
  int32_t day = document()->GetPrintDate();
  if (day == kNoDate) day = QMGetToday();
  // A year of two digits stands for one of the last century.
  if (const CalendarDate date = QMDayNumberToDate(day); date.year >= 0 && date.year <= 99)
    day = QMDateToDayNumber(date.year + 1900, date.month, date.day);
  // The result is a whole number of days; the time of printing is not part of it.
  return day - kDayOfDateZero;
}

Status CMReport::SetPrintDate(Ready, DATE date) {
  // Written as a negation so that NaN, for which both comparisons are false, is refused. The bound
  // of kLastDate + 1 admits times during the last day, such as 2958465.5.
  if (!(date >= kFirstDate && date < kLastDate + 1)) return E_INVALIDARG;
  RDReportDocument& report = document()->GetMainReport();
  // The cast drops the time of day: 36526.75, 18:00 on 2000-01-01, becomes 36526 + 2415018 =
  // 2451544. Cutting towards zero also suits dates before 1899-12-30, as -1.25 means 06:00 on day
  // -1.
  report.SetPrintDate(int32_t(date) + kDayOfDateZero, /*fixed=*/true);
  // A fixed date needs a time beside it, so the present one is fixed as well; a time that was
  // already set stays.
  if (report.GetPrintTime() == kNoTime) report.SetPrintTime(QMGetNow(), /*fixed=*/true);
  changed(ChangeSections);
  return {};
}

// ---- Formulas and pages

VRFormulaSyntax CMReport::FormulaSyntax(Anytime) const {
  return VRFormulaSyntax(document()->formulaSyntax);
}

Status CMReport::SetFormulaSyntax(Anytime, VRFormulaSyntax syntax) {
  if (syntax != vrVantrelSyntaxFormula && syntax != vrBasicSyntaxFormula) return E_INVALIDARG;
  document()->formulaSyntax = FLSyntax(syntax);
  // The syntax can be set at any time, even before there is a definition to notify.
  if (document()->GetReportDefinition()) changed(ChangeReportProperties);
  return {};
}

VRFormulaSyntax CMReport::LastGetFormulaSyntax(Anytime) const {
  return VRFormulaSyntax(document()->lastFormulaSyntax);
}

bool CMReport::NeedUpdatePages(Anytime) const {
  return !document()->HasFormatters();
}

}  // namespace vr
