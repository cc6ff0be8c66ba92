/*
 * Checks the path from ExportOptions to what an export library is given. Tables of format and
 * destination types tie each number to a library and to an options block, which makeBlock fills
 * from the options and readBlock reads back. The setters refuse unknown numbers, and
 * FillExportRequest reports what can't be exported before an export starts. changesIn puts the
 * differences from the defaults into a text, so one comparison covers all fields.
 */
#include "output/export/installed.h"
#include "output/export/options_api.h"
#include "output/export/request.h"
#include "output/export/settings_text.h"
#include "output/export/types.h"
#include "platform/base/block.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// None is as usual.
const ExportOptions kAllSet{.exchangeDestinationType = vrExchangePostDocMessage,
                            .excelAreaType = vrGroupFooter,
                            .excelAreaGroupNumber = 2,
                            .useReportNumberFormat = true,
                            .useReportDateFormat = true,
                            .charStringDelimiter = "«",
                            .charFieldDelimiter = "; ",
                            .valuesHaveColumnNames = false,
                            .numberOfLinesPerPage = 60,
                            .tabHasColumnHeadings = true,
                            .excelUseWorksheetFunctions = false,
                            .excelUseConstantColumnWidth = true,
                            .excelConstantColumnWidth = 12.5,
                            .excelUseTabularFormat = true,
                            .odbcDataSourceName = "Shop",
                            .odbcDataSourceUserID = "ann",
                            .odbcDataSourcePassword = "pw",
                            .odbcExportTableName = "Orders",
                            .htmlFileName = "o.html",
                            .htmlEnableSeparatedPages = true,
                            .htmlHasPageNavigator = true,
                            .pdf = {false, 2, 70000},
                            .rtf = {false, 3, 4},
                            .xmlFileName = "o.xml",
                            .xmlAllowMultipleFiles = false,
                            .diskFileName = "o.pdf",
                            .applicationFileName = "o.txt",
                            .mailToList = "a@b.c",
                            .mailCcList = "d@e.f",
                            .mailBccList = "g@h.i",
                            .mailSubject = "Orders",
                            .mailMessage = "Look",
                            .exchangeProfile = "ann",
                            .exchangePassword = "pw",
                            .exchangeFolderPath = "In",
                            .lotusDominoDatabaseName = "db",
                            .lotusDominoFormName = "f",
                            .lotusDominoComments = "new"};

// Sends kAllSet through the block of a row and reads it into fresh options. Because each value in
// kAllSet differs from its default, the text names just the fields that the block carries. A
// missing row, or one without options, gives an empty text.
template <class Row>
std::string passed(const Row* row) {
  if (!row || !row->options) return "";
  ExportOptions read;
  row->options->readBlock(row->options->makeBlock(kAllSet).get(), read);
  return changesIn(read);
}

}  // namespace

TEST_CASE("Libraries get the options of their format or destination, and answer them") {
  constexpr const char *kData = "numbers=1 dates=1",
                       *kSheet = "headings=1 functions=0 constant=1 width=12.5 tabular=1 area=5 group=2",
                       *kHtml = "html=o.html separated=1 navigator=1";
  // The expected text also shows what is left out: comma separated values carry no quote or
  // separator, unlike character separated ones. There the separator is "; ", which is why two
  // spaces follow the semicolon.
  const std::pair<VRExportFormatType, const char*> kFormats[] = {
      {vrEFTNoFormat, ""},
      {vrEFTVantrelReport, ""},
      {vrEFTDataInterchange, kData},
      {vrEFTRecordStyle, kData},
      {vrEFTRichText, "rtf=0,3,4"},
      {vrEFTCommaSeparatedValues, "numbers=1 dates=1 names=0"},
      {vrEFTTabSeparatedValues, "numbers=1 dates=1 names=0"},
      {vrEFTCharSeparatedValues, "numbers=1 dates=1 quote=« separator=;  names=0"},
      {vrEFTText, ""},
      {vrEFTPaginatedText, "lines=60"},
      {vrEFTExcel50, ""},
      {vrEFTExcel50Tabular, kSheet},
      {vrEFTExcel70Tabular, kSheet},
      {vrEFTExcel80Tabular, kSheet},
      {vrEFTODBC, "source=Shop user=ann password=pw table=Orders"},
      {vrEFTHTML32Standard, kHtml},
      {vrEFTExplorer32Extend, kHtml},
      {vrEFTNetScape20, kHtml},
      {vrEFTHTML40, kHtml},
      {vrEFTPortableDocFormat, "pdf=0,2,70000"},
      {vrEFTExactRichText, "rtf=0,3,4"},
      {vrEFTXML, "xml=o.xml files=0"},
  };
  for (auto [type, expected] : kFormats) {
    CAPTURE(type);
    CHECK(passed(FindExportFormatType(type)) == expected);
  }
  // Works the other way round: a row of the table that has options but no case above fails here,
  // so a new format can't be added without one.
  for (const ExportFormatType& row : GetExportFormatTypes())
    CHECK_MESSAGE(
        (!row.options || std::ranges::count(kFormats, row.type, [](auto& one) { return one.first; })),
        row.type);
  // The kind 1011 is vrExchangePostDocMessage from kAllSet.
  const std::pair<VRExportDestinationType, const char*> kDestinations[] = {
      {vrEDTDiskFile, "disk=o.pdf"},
      {vrEDTEMailMAPI, "to=a@b.c cc=d@e.f bcc=g@h.i subject=Orders message=Look"},
      {vrEDTEMailVIM, ""},
      {vrEDTMicrosoftExchange, "profile=ann key=pw folder=In kind=1011"},
      {vrEDTApplication, "program=o.txt"},
      {vrEDTLotusDomino, "database=db form=f comments=new"},
  };
  for (auto [type, expected] : kDestinations) {
    CAPTURE(type);
    CHECK(passed(FindExportDestinationType(type)) == expected);
  }

  // Default options are used here, so the block has to get its delimiter from them and not from
  // kAllSet.
  const auto separated = FindExportFormatType(vrEFTCharSeparatedValues)->options->makeBlock({});
  CHECK(static_cast<const ExportSeparatedValuesOptions*>(separated.get())->stringDelimiter == ',');
}

TEST_CASE("Each format has its number in its library") {
  // A library may be given as a stored name like KOMHTML.DLL or as a base name like k7mhtml, in
  // either case of letters. An unknown number in a library with several formats finds nothing, as
  // with number 4 of k7mhtml.
  const struct {
    const char* library;
    uint32_t id;
    VRExportFormatType type;
  } kCases[] = {
      {"KOMHTML.DLL", 0, vrEFTNetScape20},   {"k7mhtml", 2, vrEFTHTML32Standard},
      {"k7mhtml", 4, vrEFTNoFormat},         {"k7mtext", 2, vrEFTPaginatedText},
      {"K7MXLS", 8, vrEFTExcel80Tabular},    {"k7mvr", 1, vrEFTVantrelReport70},
      {"k7mrtf", 0, vrEFTExactRichText},      // also stands for editable text
      {"k7mpdf", 3, vrEFTPortableDocFormat},  // whatever the number, where a library has one format
      {"k7mother", 0, vrEFTNoFormat},
  };
  for (const auto& c : kCases) {
    CAPTURE(c.library);
    CAPTURE(c.id);
    const ExportFormatType* found = FindExportFormatType(c.library, c.id);
    // Finding no row counts as vrEFTNoFormat, so the table can state both in one column.
    CHECK((found ? found->type : vrEFTNoFormat) == c.type);
  }
}

TEST_CASE("Options refuse what there is not") {
  ExportOptions options;
  // Taken from the last row, so it stays just past the end when formats are added.
  const int32_t kNextFormat = GetExportFormatTypes().back().type + 1;
  // The order matters, as all cases share one options object. The last accepted type, 36, sets
  // KOMXML.DLL, and the two refused ones after it must leave that name alone.
  const std::pair<int32_t, const char*> kFormats[] = {{24, "KOMHTML.DLL"}, {15, "KOMHTML.DLL"},
                                                      {0, "KOMHTML.DLL"},  {36, "KOMXML.DLL"},
                                                      {-1, nullptr},       {kNextFormat, nullptr}};
  for (auto [type, library] : kFormats) {
    CAPTURE(type);
    CHECK(options.SetFormatType(type) == (library ? S_OK : E_INVALIDARG));
    CHECK(options.formatDllName == (library ? library : "KOMXML.DLL"));
  }
  // Type 3 is accepted but doesn't change the library name that 6 has set, and the refused 7
  // doesn't either.
  const std::pair<int32_t, const char*> kDestinations[] = {
      {6, "KOTNOTES.DLL"}, {3, "KOTNOTES.DLL"}, {7, nullptr}};
  for (auto [type, library] : kDestinations) {
    CAPTURE(type);
    CHECK(options.SetDestinationType(type) == (library ? S_OK : E_INVALIDARG));
    CHECK(options.destinationDllName == "KOTNOTES.DLL");
  }
  // Runs one past each end of the range: 0 and 9 are refused, and so is 6 in the middle, which
  // leaves seven valid areas.
  for (int32_t area = 0; area <= 9; ++area)
    CHECK(options.SetExcelAreaType(area) == (area >= 1 && area <= 8 && area != 6 ? S_OK : E_INVALIDARG));
  CHECK(options.SetExchangeDestinationType(1011) == S_OK);
  CHECK(options.SetExchangeDestinationType(1) == E_INVALIDARG);

  TestReport report;
  report.addGroup(report.field("Customers.Country"));
  // The report has one group, so 1 is the highest number allowed. 0 is accepted as well, while 2
  // and -1 are not.
  const std::pair<int16_t, ErrorCode> kGroups[] = {
      {0, {}}, {1, {}}, {2, error::invalidGroupNumber}, {-1, error::invalidGroupNumber}};
  for (auto [group, failure] : kGroups)
    CHECK(options.SetExcelAreaGroupNumber(group, report.document()) == failure);

  // The setters above have left names and numbers behind, so this shows that Reset brings back the
  // defaults.
  options.Reset();
  CHECK(options.formatDllName == "");
  CHECK(changesIn(options) == "");
}

TEST_CASE_FIXTURE(InstalledExports, "What cannot be exported is told before an export begins") {
  // A plug-in named for pdf, which takes the place of the usual pdf library.
  installFormat("vrxf_pdf.so").formats = {{.name = "Sample"}};
  // Two kinds of failure are kept apart: exportLibraryMissing where no library can be found for
  // the choice, and invalidExportOptions for types such as 15 that the setter accepts but no
  // export can use.
  const struct {
    int32_t format, destination;
    ErrorCode failure;
  } kCases[] = {
      {vrEFTPortableDocFormat, vrEDTDiskFile, {}},
      {vrEFTPortableDocFormat, vrEDTEMailMAPI, {}},
      {vrEFTPortableDocFormat, vrEDTApplication, {}},
      {vrEFTPortableDocFormat, vrEDTMicrosoftExchange, {}},
      {vrEFTNoFormat, vrEDTDiskFile, error::exportLibraryMissing},
      {vrEFTPortableDocFormat, vrEDTNoDestination, error::exportLibraryMissing},
      {vrEFTPortableDocFormat, vrEDTLotusDomino, error::exportLibraryMissing},
      {15, vrEDTDiskFile, error::invalidExportOptions},
      {vrEFTPortableDocFormat, vrEDTEMailVIM, error::invalidExportOptions},
  };
  for (const auto& c : kCases) {
    CAPTURE(c.format);
    CAPTURE(c.destination);
    ExportOptions options;
    // The results are dropped on purpose, since only the answer of FillExportRequest counts here.
    static_cast<void>(options.SetFormatType(c.format));
    static_cast<void>(options.SetDestinationType(c.destination));
    ExportRequest request;
    CHECK(FillExportRequest(options, request) == c.failure);
    // The format's options are in the request only after success, so a caller can't mistake a
    // refused request for one that is ready.
    CHECK(bool(request.formatOptions) == !c.failure);
  }
}
