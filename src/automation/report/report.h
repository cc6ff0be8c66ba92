// A report as its clients hold it. The bodies lie in the files that the headings name.
#pragma once
#include "automation/report/document_texts.h"
#include "automation/report/options.h"
#include "automation/report/printer_settings.h"
#include "automation/report/report_body.h"
#include "automation/served/field_argument.h"
#include "served/IReport.h"

namespace vr {

class RDFormulaFieldDefinition;
class RDReportDefinition;
struct PageMargins;

class CMReport : public Faces<CMReport, ReportBody, IReport> {
 public:
  using Faces::Faces;

  // ---- Options and properties (properties.cpp)
  static constexpr auto UseIndexForSpeed = option<&DBReportOptions::useIndexForSpeed>(DiscardsData);
  static constexpr auto TranslateDosStrings = option<&DBReportOptions::translateDosStrings>(DiscardsData);
  static constexpr auto TranslateDosMemos = option<&DBReportOptions::translateDosMemos>(DiscardsData);
  static constexpr auto ConvertNullFieldToDefault =
      option<&DBReportOptions::convertNullFieldToDefault>(DiscardsData);
  static constexpr auto EnablePerformQueriesAsynchronously = option<&DBReportOptions::asyncQuery>(TellsHosts);
  static constexpr auto EnableAsyncQuery = EnablePerformQueriesAsynchronously;
  static constexpr auto EnableSelectDistinctRecords = option<&DBReportOptions::selectDistinct>(DoesBoth);
  VRConvertDateTimeType ConvertDateTimeType() const { return options().convertDateTimeType; }
  Status SetConvertDateTimeType(Ready, VRConvertDateTimeType);  // verifies the database
  bool CaseInsensitiveSQLData() const { return !options().sqlDataCaseSensitive; }
  void SetCaseInsensitiveSQLData(Ready, bool);
  bool VerifyOnEveryPrint() const;
  void SetVerifyOnEveryPrint(Ready, bool);
  bool MorePrintEngineErrorMessages() const { return options().morePrintEngineErrorMessages; }
  void SetMorePrintEngineErrorMessages(Ready, bool);  // Only a main report's counts, for all its subreports.
  // With vrEventFieldMapping a client's event maps the fields of changed tables. The other two are alike: the
  // user is asked for those without a counterpart.
  VRFieldMappingType FieldMappingType(Idle) const { return fieldMapping_; }
  Status SetFieldMappingType(Ready, VRFieldMappingType);
  bool PerformGroupingOnServer() const;
  Status SetPerformGroupingOnServer(Ready, bool);  // does nothing while the server cannot
  Result<bool> CanPerformGroupingOnServer() const;
  // Only kept for clients: nothing heeds it.
  bool EnableGeneratingDataForHiddenObject() const { return main().generatesHiddenData_; }
  void SetEnableGeneratingDataForHiddenObject(bool);
  bool SavePreviewPicture(Idle) const;
  void SetSavePreviewPicture(Ready, bool);

  static constexpr auto ReportTitle =
      SummaryText{&SummaryInfo::GetTitle, &SummaryInfo::SetTitle, Need::Ready};
  static constexpr auto ReportAuthor =
      SummaryText{&SummaryInfo::GetAuthor, &SummaryInfo::SetAuthor, Need::Ready};
  static constexpr auto ReportComments =
      SummaryText{&SummaryInfo::GetComments, &SummaryInfo::SetComments, Need::Ready};
  static constexpr auto ReportSubject = SummaryText{&SummaryInfo::GetSubject, &SummaryInfo::SetSubject};
  static constexpr auto ReportTemplate = SummaryText{&SummaryInfo::GetTemplate, &SummaryInfo::SetTemplate};
  static constexpr auto KeywordsInReport = SummaryText{&SummaryInfo::GetKeywords, &SummaryInfo::SetKeywords};
  static constexpr auto ApplicationName = SummaryText{&SummaryInfo::GetAppName, &SummaryInfo::SetAppName};

  DATE PrintDate() const;  // today if it is not set
  Status SetPrintDate(Ready, DATE);
  VRFormulaSyntax FormulaSyntax(Anytime) const;
  Status SetFormulaSyntax(Anytime, VRFormulaSyntax);
  VRFormulaSyntax LastGetFormulaSyntax(Anytime) const;  // of the formula text that a client got last
  bool NeedUpdatePages(Anytime) const;                  // There are no pages, or a change has dropped them.

  // ---- Printer and paper (printer_settings.cpp)
  std::string PrinterName() const;
  std::string DriverName() const;
  std::string PortName() const;
  static constexpr auto PaperOrientation =
      PrinterSetting{&DEVMODE::orientation, DM_ORIENTATION, Need::Object}.within(0, vrLandscape);
  static constexpr auto PaperSize = PrinterSetting{&DEVMODE::paperSize, DM_PAPERSIZE}.within(0, vrPaperUser);
  static constexpr auto PrinterDuplex =
      PrinterSetting{&DEVMODE::duplex, DM_DUPLEX}.within(0, vrPRDPHorizontal);
  static constexpr auto PaperSource = PrinterSetting{&DEVMODE::defaultSource, DM_DEFAULTSOURCE};
  // The port of the printer "PDF" is the file that printing writes. The paper becomes the new printer's.
  Status SelectPrinter(Ready, std::string driver, std::string printer, std::string port);
  Status PrinterSetup(Ready, uint32_t parentWindow);

  // Twips. PageMargins::kNotSet stands for the printer's own margin.
  int32_t LeftMargin() const;
  int32_t RightMargin() const;
  int32_t TopMargin() const;
  int32_t BottomMargin() const;
  Status SetLeftMargin(Ready, int32_t);
  Status SetRightMargin(Ready, int32_t);
  Status SetTopMargin(Ready, int32_t);
  Status SetBottomMargin(Ready, int32_t);

  // ---- What it consists of (contents.cpp)
  Kept<CCmdTarget> Areas() const;
  Kept<CCmdTarget> Sections() const;
  Kept<CCmdTarget> FormulaFields() const;
  Kept<CCmdTarget> ParameterFields() const;
  Kept<CCmdTarget> GroupNameFields() const;
  Kept<CCmdTarget> SummaryFields() const;
  Kept<CCmdTarget> RunningTotalFields() const;
  Kept<CCmdTarget> SQLExpressionFields() const;
  Kept<CCmdTarget> RecordSortFields() const;
  Kept<CCmdTarget> GroupSortFields() const;
  Kept<CCmdTarget> PageEngine() const;
  Kept<CCmdTarget> ReportAlerts() const;
  QMObjectWithProxy* Database() const;
  RDReportDocument* Parent() const;  // the main report of a subreport
  Result<RDReportDocument*> OpenSubreport(const std::string& name) const;
  VRReportKind Kind() const;
  int32_t NumberOfGroup() const;

  std::string RecordSelectionFormula() const;
  std::string GroupSelectionFormula() const;
  Status SetRecordSelectionFormula(Ready, std::string);
  Status SetGroupSelectionFormula(Ready, std::string);
  // The new group becomes the one of this number, from 0 for the outermost; -1 makes it the innermost.
  Status AddGroup(Ready, int32_t number, const FieldArgument& condition, VRGroupCondition, VRSortDirection);
  Status DeleteGroup(Ready, int32_t number);  // from 1
  VRReportFormatStyle ReportFormatStyle(Idle) const;
  // Totals and group names also come to lie below the fields that they stand for.
  Status SetReportFormatStyle(Ready, VRReportFormatStyle);

  // ---- Variables of its formulas, and unbound fields (variables.cpp)
  // The size of an array is not read: each variable holds a single value.
  Status AddReportVariable(Ready, VRReportVariableValueType, const RequiredText& name, int32_t arraySize,
                           const VARIANT& reserved);
  Result<Variant> GetReportVariableValue(Running, const RequiredText& name) const;
  Status SetReportVariableValue(Running, const RequiredText& name, const VARIANT&);
  // Gives each unbound field the column whose name its object has.
  Status AutoSetUnboundFieldSource(Ready, VRBindingMatchType, const VARIANT& withSubreports);

  // ---- Runs and files (runs.cpp)
  HRESULT PrintOut(Idle, const VARIANT& promptUser, const VARIANT& copies, const VARIANT& collated,
                   const VARIANT& startPage, const VARIANT& stopPage);
  HRESULT Export(Idle, const VARIANT& promptUser);
  Kept<CCmdTarget> ExportOptions() const;
  void CancelPrinting();
  bool HasSavedData() const;
  void DiscardSavedData(Ready);
  Kept<CCmdTarget> PrintingStatus() const;
  HRESULT ReadRecords(Idle);
  Result<Variant> GetNextRows(int32_t startRow, int32_t& rowCount);  // see PrintExportJob::GetNextRows
  Result<std::string> SQLQueryString() const;
  HRESULT SetSQLQueryString(Ready, std::string);
  HRESULT SetDialogParentWindow(Idle, uint32_t);
  bool EnableParameterPrompting() const;
  void SetEnableParameterPrompting(Idle, bool);
  bool DisplayProgressDialog() const;
  void SetDisplayProgressDialog(Idle, bool);
  // Another path than the report's own gets a copy. Without a format the file has the current one.
  Status Save(Idle, const RequiredText& path);
  Status SaveAs(Idle, const RequiredText& path, VRReportFileFormat);

 private:
  RDReportDefinition& definition() const;
  DBReportOptions& options() const { return databaseOptions(*document()); }
  CMReport& main() const;
  void changed(int32_t code) const;  // records the change and tells the report
  Status setMargin(int32_t PageMargins::*side, int32_t value);
  Status setSelection(RDFormulaFieldDefinition&, std::string);

  VRFieldMappingType fieldMapping_ = vrAutoFieldMapping;  // This and the next are not stored.
  bool generatesHiddenData_ = false;
};

}  // namespace vr
