// How a report is exported, as clients choose it. The values are the job's, which all these objects of a
// report show.
#pragma once
#include "automation/served/properties.h"
#include "output/export/options.h"
#include "served/IExportOptions.h"

namespace vr {

// Gives a reference into the job, not a copy, so whatever is written through it changes the job's
// options at once.
ExportOptions& exportOptionsOf(const ServedBody&);

// One option. It takes every value of its type, but a floating-point number must be finite. `Part` is for
// options that are a member of a member, such as the first page of the range for PDF.
template <auto Member, auto Part = nullptr>
struct ExportOption {
  // Reading and writing ask for the same need, unlike the croppings of a picture, whose writing
  // asks for Need::Ready.
  static constexpr Need readNeed = Need::Object, need = Need::Object;
  // Gives the place itself, so that get and put work on the same member. With &Options::pdf and
  // &Range::firstPage it is pdf.firstPage of the job's options. The choice must be made by `if
  // constexpr`, because the second branch does not compile when Part is null.
  static auto& valueOf(const ServedBody& body) {
    if constexpr (std::is_null_pointer_v<decltype(Part)>)
      return exportOptionsOf(body).*Member;
    else
      return exportOptionsOf(body).*Member.*Part;
  }
  // Plain `auto` returns a copy, so a caller cannot change the option through the result.
  auto get(const ServedBody& body) const { return valueOf(body); }
  template <class T>
  Status put(const ServedBody& body, const T& value) const {
    // The check comes before the assignment, so a refused value leaves the former one in place.
    if (auto s = PropertyRange().check(value)) return s;
    valueOf(body) = value;
    return {};
  }
};

// Offers the job's export options as properties. Options that take any value of their type are
// ExportOption constants, which hold no data and find the member on each access. Those with a
// limited choice are pairs of methods, whose setters hand the value to ExportOptions to be judged
// there.
class CMExportOptions : public Faces<CMExportOptions, ServedWrapper, IExportOptions> {
  using Options = ExportOptions;
  using Range = ExportPageRange;

 public:
  using Faces::Faces;

  // ---- Format and destination. An unknown one is E_INVALIDARG.
  VRExportFormatType FormatType() const { return options().formatType; }
  // Takes a plain integer, so that an unknown number reaches the check in ExportOptions as it was
  // given. The other setters of a type or an area do the same.
  HRESULT SetFormatType(int32_t type) { return options().SetFormatType(type); }
  VRExportDestinationType DestinationType() const { return options().destinationType; }
  HRESULT SetDestinationType(int32_t type) { return options().SetDestinationType(type); }
  // This name and the next can only be read here, as neither has a setter in this class.
  const std::string& FormatDllName() const { return options().formatDllName; }
  const std::string& DestinationDllName() const { return options().destinationDllName; }
  // Works on the job's options, so the other objects of the same report show the reset values too.
  void Reset() { options().Reset(); }
  HRESULT PromptForExportOptions(Idle);

  // ---- Formats
  static constexpr ExportOption<&Options::useReportDateFormat> UseReportDateFormat{};
  static constexpr ExportOption<&Options::useReportNumberFormat> UseReportNumberFormat{};
  static constexpr ExportOption<&Options::charFieldDelimiter> CharFieldDelimiter{};
  static constexpr ExportOption<&Options::charStringDelimiter> CharStringDelimiter{};
  static constexpr ExportOption<&Options::numberOfLinesPerPage> NumberOfLinesPerPage{};
  static constexpr ExportOption<&Options::odbcDataSourceName> ODBCDataSourceName{};
  static constexpr ExportOption<&Options::odbcDataSourceUserID> ODBCDataSourceUserID{};
  static constexpr ExportOption<&Options::odbcDataSourcePassword> ODBCDataSourcePassword{};
  static constexpr ExportOption<&Options::odbcExportTableName> ODBCExportTableName{};
  // Two names for one member: a value set through either is read back through both.
  static constexpr ExportOption<&Options::tabHasColumnHeadings> ExchangeTabHasColumnHeadings{},
      ExcelTabHasColumnHeadings{};
  static constexpr ExportOption<&Options::excelUseWorksheetFunctions> ExcelUseWorksheetFunctions{};
  static constexpr ExportOption<&Options::excelUseConstantColumnWidth> ExcelUseConstantColumnWidth{};
  static constexpr ExportOption<&Options::excelConstantColumnWidth> ExcelConstantColumnWidth{};
  static constexpr ExportOption<&Options::excelUseTabularFormat> ExcelUseTabularFormat{};
  VRAreaKind ExcelAreaType() const { return options().excelAreaType; }
  HRESULT SetExcelAreaType(int32_t area) { return options().SetExcelAreaType(area); }
  int16_t ExcelAreaGroupNumber() const { return options().excelAreaGroupNumber; }
  // Defined in the source file, since it passes the document along with the number. It answers
  // with an ErrorCode, where the setters around it answer with an HRESULT.
  ErrorCode SetExcelAreaGroupNumber(int16_t);
  static constexpr ExportOption<&Options::htmlFileName> HTMLFileName{};
  static constexpr ExportOption<&Options::htmlEnableSeparatedPages> HTMLEnableSeparatedPages{};
  static constexpr ExportOption<&Options::htmlHasPageNavigator> HTMLHasPageNavigator{};
  // PDF and RTF each have a range of their own, so a change to one leaves the other alone. The
  // three parts of a range are set one by one and not compared here: going from pages 1 to 3 to
  // pages 5 to 8 may pass through 5 to 3.
  static constexpr ExportOption<&Options::pdf, &Range::allPages> PDFExportAllPages{};
  static constexpr ExportOption<&Options::pdf, &Range::firstPage> PDFFirstPageNumber{};
  static constexpr ExportOption<&Options::pdf, &Range::lastPage> PDFLastPageNumber{};
  static constexpr ExportOption<&Options::rtf, &Range::allPages> RTFExportAllPages{};
  static constexpr ExportOption<&Options::rtf, &Range::firstPage> RTFFirstPageNumber{};
  static constexpr ExportOption<&Options::rtf, &Range::lastPage> RTFLastPageNumber{};
  static constexpr ExportOption<&Options::xmlFileName> XMLFileName{};
  static constexpr ExportOption<&Options::xmlAllowMultipleFiles> XMLAllowMultipleFiles{};

  // ---- Destinations
  static constexpr ExportOption<&Options::diskFileName> DiskFileName{};
  static constexpr ExportOption<&Options::applicationFileName> ApplicationFileName{};
  static constexpr ExportOption<&Options::mailToList> MailToList{};
  static constexpr ExportOption<&Options::mailCcList> MailCcList{};
  static constexpr ExportOption<&Options::mailBccList> MailBccList{};
  static constexpr ExportOption<&Options::mailSubject> MailSubject{};
  static constexpr ExportOption<&Options::mailMessage> MailMessage{};
  static constexpr ExportOption<&Options::exchangeProfile> ExchangeProfile{};
  static constexpr ExportOption<&Options::exchangePassword> ExchangePassword{};
  static constexpr ExportOption<&Options::exchangeFolderPath> ExchangeFolderPath{};
  VRExchangeDestinationType ExchangeDestinationType() const { return options().exchangeDestinationType; }
  HRESULT SetExchangeDestinationType(int32_t type) { return options().SetExchangeDestinationType(type); }
  static constexpr ExportOption<&Options::lotusDominoDatabaseName> LotusDominoDatabaseName{};
  static constexpr ExportOption<&Options::lotusDominoFormName> LotusDominoFormName{};
  static constexpr ExportOption<&Options::lotusDominoComments> LotusDominoComments{};

 private:
  // Const, yet it gives a reference that can be written to, because the options lie in the job and
  // not in this object. Getters and setters can therefore share it.
  Options& options() const { return exportOptionsOf(*this); }
};

}  // namespace vr
