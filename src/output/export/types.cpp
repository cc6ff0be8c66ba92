/*
 * Holds the tables that give each format and destination its library, its id there and its kind of
 * options. For each kind one function pairs the members of a block with the settings; run with
 * ToBlock or FromBlock, it serves both directions, so they cover the same members. kKind makes of
 * it the two functions that a row points to: makeBlock builds a block over its own copy of the
 * settings, and readBlock copies a block into existing settings. The lookups return pointers into
 * the constant tables, which callers do not own.
 */
#include "output/export/types.h"

#include <algorithm>

#include "output/export/options_api.h"
#include "platform/base/text.h"

namespace vr {
namespace {

// ---- Each function pairs the members of a block with those of the settings, for both directions.

struct ToBlock {
  // Stores a pointer and copies nothing, so the text must outlive the block and stay unchanged.
  // For texts this overload wins over the template below, because a function that is no template
  // is preferred when both match equally well.
  void operator()(const char*& member, const std::string& text) const { member = text.c_str(); }
  template <class Member, class Value>
  void operator()(Member& member, Value value) const {
    // The cast bridges the types of both sides: a bool becomes 0 or 1, and an enum such as
    // excelAreaType its number.
    member = Member(value);
  }
  // For a pair whose two sides ask opposite questions: allPages true becomes onlyRange 0.
  void unless(int32_t& member, bool value) const { member = !value; }
  // Takes the first character of a text. For an empty text it is a comma, by which the library k7msepv knows
  // that the client wants no delimiter.
  void character(uint32_t& member, const std::string& text) const {
    size_t at = 0;
    member = text.empty() ? ',' : uint32_t(nextCharacter(text, at));
  }
};

struct FromBlock {
  // A std::string cannot be assigned a null pointer, so null is read as an empty text.
  void operator()(const char* member, std::string& text) const { text = member ? member : ""; }
  template <class Member, class Value>
  void operator()(Member member, Value& value) const {
    // For a bool, any number other than 0 counts as true, so 1 and -1 read alike.
    value = Value(member);
  }
  void unless(int32_t member, bool& value) const { value = !member; }
  void character(uint32_t member, std::string& text) const {
    // 0 means no character and leaves the text empty. A comma is read as a comma, so an empty text
    // that went through ToBlock comes back as ",".
    text.clear();
    if (member) appendCharacter(text, member);
  }
};

// `pass` sets the direction. Block and options are both taken as non-const because either may be
// the side written to. The lambdas capture nothing, which lets them serve as template arguments of
// kKind.
constexpr auto data = [](auto pass, ExportDataOptions& block, ExportOptions& options) {
  pass(block.useReportNumberFormat, options.useReportNumberFormat);
  pass(block.useReportDateFormat, options.useReportDateFormat);
};

constexpr auto valueLines = [](auto pass, ExportValueLinesOptions& block, ExportOptions& options) {
  pass(block.useReportNumberFormat, options.useReportNumberFormat);
  pass(block.useReportDateFormat, options.useReportDateFormat);
  pass(block.columnNames, options.valuesHaveColumnNames);
};

constexpr auto separatedValues = [](auto pass, ExportSeparatedValuesOptions& block, ExportOptions& options) {
  pass(block.useReportNumberFormat, options.useReportNumberFormat);
  pass(block.useReportDateFormat, options.useReportDateFormat);
  // This delimiter is one character held as a number, while the field delimiter below is a text of
  // any length.
  pass.character(block.stringDelimiter, options.charStringDelimiter);
  pass(block.fieldDelimiter, options.charFieldDelimiter);
  pass(block.columnNames, options.valuesHaveColumnNames);
};

constexpr auto paginatedText = [](auto pass, ExportPaginatedTextOptions& block, ExportOptions& options) {
  pass(block.linesPerPage, options.numberOfLinesPerPage);
};

// PDF and RTF share one block layout but keep separate ranges. The member pointer selects the
// range, so reading the pages of one leaves those of the other alone.
template <ExportPageRange ExportOptions::*range>
constexpr auto pages = [](auto pass, ExportPageRangeOptions& block, ExportOptions& options) {
  // The page numbers below are passed on even when all pages are wanted.
  pass.unless(block.onlyRange, (options.*range).allPages);
  pass(block.firstPage, (options.*range).firstPage);
  pass(block.lastPage, (options.*range).lastPage);
};

constexpr auto sheet = [](auto pass, ExportSheetOptions& block, ExportOptions& options) {
  pass(block.columnHeadings, options.tabHasColumnHeadings);
  pass(block.useConstantColumnWidth, options.excelUseConstantColumnWidth);
  pass(block.constantColumnWidth, options.excelConstantColumnWidth);
  pass(block.tabular, options.excelUseTabularFormat);
  pass(block.areaType, options.excelAreaType);
  pass(block.areaGroupNumber, options.excelAreaGroupNumber);
  pass(block.worksheetFunctions, options.excelUseWorksheetFunctions);
};

constexpr auto table = [](auto pass, ExportTableOptions& block, ExportOptions& options) {
  pass(block.dataSource, options.odbcDataSourceName);
  pass(block.userId, options.odbcDataSourceUserID);
  pass(block.password, options.odbcDataSourcePassword);
  pass(block.tableName, options.odbcExportTableName);
};

constexpr auto html = [](auto pass, ExportHtmlOptions& block, ExportOptions& options) {
  pass(block.fileName, options.htmlFileName);
  pass(block.pageNavigator, options.htmlHasPageNavigator);
  pass(block.separatedPages, options.htmlEnableSeparatedPages);
};

constexpr auto xml = [](auto pass, ExportXmlOptions& block, ExportOptions& options) {
  pass(block.fileName, options.xmlFileName);
  pass(block.multipleFiles, options.xmlAllowMultipleFiles);
};

constexpr auto disk = [](auto pass, ExportDiskOptions& block, ExportOptions& options) {
  pass(block.fileName, options.diskFileName);
};

constexpr auto mail = [](auto pass, ExportMailOptions& block, ExportOptions& options) {
  pass(block.to, options.mailToList);
  pass(block.cc, options.mailCcList);
  pass(block.subject, options.mailSubject);
  pass(block.message, options.mailMessage);
  pass(block.bcc, options.mailBccList);
};

constexpr auto posting = [](auto pass, ExportPostingOptions& block, ExportOptions& options) {
  pass(block.profile, options.exchangeProfile);
  pass(block.password, options.exchangePassword);
  pass(block.destinationType, options.exchangeDestinationType);
  pass(block.folderPath, options.exchangeFolderPath);
};

constexpr auto application = [](auto pass, ExportApplicationOptions& block, ExportOptions& options) {
  pass(block.fileName, options.applicationFileName);
};

constexpr auto notes = [](auto pass, ExportNotesOptions& block, ExportOptions& options) {
  pass(block.databaseName, options.lotusDominoDatabaseName);
  pass(block.formName, options.lotusDominoFormName);
  pass(block.comments, options.lotusDominoComments);
};

// Neither lambda captures anything, so both convert to the plain function pointers of
// ExportOptionsKind, and each kind is a constant whose address the rows can hold.
template <class Block, auto pairs>
constexpr ExportOptionsKind kKind{
    .makeBlock = [](const ExportOptions& options) -> ExportOptionsBlock {
      // The settings lie beside the block because its `const char*` members point into their
      // strings.
      struct Owned {
        ExportOptions options;
        Block block;
      };
      // The object must be in its final place before the pairs are made. Short strings usually
      // keep their characters within themselves, so pointers taken before this move would be left
      // pointing into the temporary.
      const auto owned = std::make_shared<Owned>(Owned{options, Block{}});
      pairs(ToBlock(), owned->block, owned->options);
      // The pointer leads to the block but shares ownership of the whole object, so the texts live
      // as long as anyone holds the block.
      return {owned, &owned->block};
    },
    .readBlock =
        [](const void* plainBlock, ExportOptions& options) {
          Block block = wholeRecord(*static_cast<const Block*>(plainBlock));
          // Only the settings that the pairs name are written. The rest stay, so a format's block
          // and a destination's block can be read into the same options one after the other.
          pairs(FromBlock(), block, options);
        },
};

constexpr auto *kData = &kKind<ExportDataOptions, data>,
               *kValueLines = &kKind<ExportValueLinesOptions, valueLines>,
               *kSheet = &kKind<ExportSheetOptions, sheet>, *kHtml = &kKind<ExportHtmlOptions, html>;
constexpr auto *kPdfPages = &kKind<ExportPageRangeOptions, pages<&ExportOptions::pdf>>,
               *kRtfPages = &kKind<ExportPageRangeOptions, pages<&ExportOptions::rtf>>;

// Each row has the type, the library, the id within it and, if the format has options, their kind.
// The row with the highest type must stay last, since SetFormatType takes its limit from there.
// Library and id need not be unique: vrEFTRichText and vrEFTExactRichText both have KOMRTF.DLL and
// 0, so their order decides which one is read back.
constexpr ExportFormatType kFormats[] = {
    {vrEFTVantrelReport, "KOMVR.DLL", 0},
    {vrEFTDataInterchange, "KOMDIF.DLL", 0, kData},
    {vrEFTRecordStyle, "KOMREC.DLL", 0, kData},
    {vrEFTRichText, "KOMRTF.DLL", 0, kRtfPages},
    {vrEFTCommaSeparatedValues, "KOMSEPV.DLL", 0, kValueLines},
    {vrEFTTabSeparatedValues, "KOMSEPV.DLL", 1, kValueLines},
    {vrEFTCharSeparatedValues, "KOMSEPV.DLL", 2, &kKind<ExportSeparatedValuesOptions, separatedValues>},
    {vrEFTText, "KOMTEXT.DLL", 0},
    {vrEFTTabSeparatedText, "KOMTEXT.DLL", 1},
    {vrEFTPaginatedText, "KOMTEXT.DLL", 2, &kKind<ExportPaginatedTextOptions, paginatedText>},
    {vrEFTLotus123WKS, "KOMWKS.DLL", 0},
    {vrEFTLotus123WK1, "KOMWKS.DLL", 1},
    {vrEFTLotus123WK3, "KOMWKS.DLL", 2},
    {vrEFTWordForWindows, "KOMWORDW.DLL", 0},
    {vrEFTExcel21, "KOMXLS.DLL", 0},
    {vrEFTExcel30, "KOMXLS.DLL", 1},
    {vrEFTExcel40, "KOMXLS.DLL", 2},
    {vrEFTExcel50, "KOMXLS.DLL", 3},
    {vrEFTExcel50Tabular, "KOMXLS.DLL", 4, kSheet},
    {vrEFTODBC, "KOMODBC.DLL", 0, &kKind<ExportTableOptions, table>},
    {vrEFTHTML32Standard, "KOMHTML.DLL", 2, kHtml},
    {vrEFTExplorer32Extend, "KOMHTML.DLL", 1, kHtml},
    {vrEFTNetScape20, "KOMHTML.DLL", 0, kHtml},
    {vrEFTExcel70, "KOMXLS.DLL", 5},
    {vrEFTExcel70Tabular, "KOMXLS.DLL", 6, kSheet},
    {vrEFTExcel80, "KOMXLS.DLL", 7},
    {vrEFTExcel80Tabular, "KOMXLS.DLL", 8, kSheet},
    {vrEFTPortableDocFormat, "KOMPDF.DLL", 0, kPdfPages},
    {vrEFTHTML40, "KOMHTML.DLL", 3, kHtml},
    {vrEFTVantrelReport70, "KOMVR.DLL", 1},
    {vrEFTReportDefinition, "KOMRDEF.DLL", 0},
    {vrEFTExactRichText, "KOMRTF.DLL", 0, kRtfPages},
    {vrEFTXML, "KOMXML.DLL", 0, &kKind<ExportXmlOptions, xml>},
};

// No library occurs twice here. The lookup by library takes the first match, so a second row with
// the same one would never be found by name.
constexpr ExportDestinationType kDestinations[] = {
    {vrEDTDiskFile, "KOTDISK.DLL", 0, &kKind<ExportDiskOptions, disk>},
    {vrEDTEMailMAPI, "KOTMAPI.DLL", 0, &kKind<ExportMailOptions, mail>},
    {vrEDTMicrosoftExchange, "KOTPOST.DLL", 0, &kKind<ExportPostingOptions, posting>},
    {vrEDTApplication, "KOTAPP.DLL", 0, &kKind<ExportApplicationOptions, application>},
    {vrEDTLotusDomino, "KOTNOTES.DLL", 3, &kKind<ExportNotesOptions, notes>},
};

bool isLibrary(std::string_view tableName, std::string_view name) {
  // Both names are converted, as either may be in the old or the new form: "KOMPDF" and "k7mpdf"
  // match.
  return currentExportTitle(tableName) == currentExportTitle(name);
}

template <class Row, size_t count, class Test>
const Row* findRow(const Row (&rows)[count], Test test) {
  const Row* found = std::ranges::find_if(rows, test);
  // A failed search gives the end of the array, which must not be dereferenced; callers get null
  // instead.
  return found == std::end(rows) ? nullptr : found;
}

}  // namespace

std::span<const ExportFormatType> GetExportFormatTypes() {
  return kFormats;
}

const ExportFormatType* FindExportFormatType(VRExportFormatType type) {
  return findRow(kFormats, [&](auto& row) { return row.type == type; });
}

// Of two types that one number stands for, the later is meant. A library with a single format has it under
// any number.
const ExportFormatType* FindExportFormatType(std::string_view library, uint32_t id) {
  // `exact` ends as the last row with this id, `any` as the last row of the library whatever its
  // id.
  const ExportFormatType *exact = nullptr, *any = nullptr;
  bool hasSeveral = false;
  for (const ExportFormatType& row : kFormats) {
    if (!isLibrary(row.library, library)) continue;
    // Ids tell formats apart, not rows: KOMRTF.DLL has two rows, but both have 0, so it counts as
    // a library with a single format.
    hasSeveral |= row.id != 0;
    any = &row;
    if (row.id == id) exact = &row;
  }
  // KOMPDF.DLL with id 5 gives its only row. KOMSEPV.DLL with id 7 gives null, because a library
  // with several formats needs a matching id.
  return exact || hasSeveral ? exact : any;
}

const ExportDestinationType* FindExportDestinationType(VRExportDestinationType type) {
  return findRow(kDestinations, [&](auto& row) { return row.type == type; });
}

const ExportDestinationType* FindExportDestinationType(std::string_view library) {
  return findRow(kDestinations, [&](auto& row) { return isLibrary(row.library, library); });
}

}  // namespace vr
