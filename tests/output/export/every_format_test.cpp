// The libraries that are built are used; without one, its types answer that it is missing.
#include <filesystem>

#include "framework/base/date.h"
#include "framework/objects/automation_error.h"
#include "model/IReport.h"
#include "model/library.h"
#include "output/export/installed.h"
#include "output/export/types.h"
#include "output/print/print_export_job.h"
#include "platform/system/library.h"
#include "support/kept_report.h"

using namespace vr;
using namespace std::literals;

namespace {

// It is the day before or after that in UTC.
struct OtherDay {
  explicit OtherDay(const char* zone) {
    // tzset has the C library read TZ again; setenv alone would change the environment but need
    // not change the local date.
    setenv("TZ", zone, 1);
    tzset();
  }
  ~OtherDay() {
    // The zone becomes UTC whatever TZ held before, so a test that needs another zone has to set
    // it itself.
    setenv("TZ", "UTC", 1);
    tzset();
  }
};

// Splits at white space of any kind, so that line ends, padding and page breaks all come out as
// one space: "Days\r\n-1\r\n-2\r\n" gives "Days -1 -2". Text without words gives an empty string.
std::string wordsIn(const std::string& text) {
  std::istringstream words(text);
  std::string all;
  for (std::string word; words >> word;) all += (all.empty() ? "" : " ") + word;
  return all;
}

}  // namespace

TEST_CASE_FIXTURE(InstalledExports, "Every type of format is written, or answers what it lacks") {
  constexpr std::string_view kReport = "\xD0\xCF\x11\xE0", kSheet = "PK\x03\x04", kRichText = "{\\rtf1",
                             kHtml = "<!DOCTYPE html>";
  // Without a value, the export has to fail even where libraries are installed. This differs from
  // a beginning that any file would meet.
  constexpr std::optional<std::string_view> kNever;
  // Each type stands with the first bytes of its file. The Lotus beginnings need the sv suffix: a
  // plain literal would be measured up to its first zero byte, which is its very first, and
  // nothing would be compared.
  const std::pair<int32_t, std::optional<std::string_view>> kCases[] = {
      {vrEFTNoFormat, kNever},
      {vrEFTVantrelReport, kReport},
      {vrEFTDataInterchange, "TABLE"},
      {vrEFTRecordStyle, "s"},
      {vrEFTRichText, kRichText},
      {vrEFTCommaSeparatedValues, "City,Amount\r\ns,2"},
      {vrEFTTabSeparatedValues, "City\tAmount\r\ns\t2"},
      {vrEFTCharSeparatedValues, "City,Amount\r\ns,2"},
      {vrEFTText, "s"},
      {vrEFTTabSeparatedText, "s\t"},
      {vrEFTPaginatedText, "s"},
      {vrEFTLotus123WKS, "\0\0\2\0\4\4"sv},
      {vrEFTLotus123WK1, "\0\0\2\0\6\4"sv},
      {vrEFTLotus123WK3, "\0\0\x1A\0\0\x10\4\0"sv},
      {vrEFTWordForWindows, kRichText},
      {15, kNever},
      {16, kNever},
      {17, kNever},
      {vrEFTExcel21, kSheet},
      {vrEFTExcel30, kSheet},
      {vrEFTExcel40, kSheet},
      {vrEFTExcel50, kSheet},
      {vrEFTExcel50Tabular, kSheet},
      {vrEFTODBC, "SQLite format 3"},
      {vrEFTHTML32Standard, kHtml},
      {vrEFTExplorer32Extend, kHtml},
      {vrEFTNetScape20, kHtml},
      {vrEFTExcel70, kSheet},
      {vrEFTExcel70Tabular, kSheet},
      {vrEFTExcel80, kSheet},
      {vrEFTExcel80Tabular, kSheet},
      {vrEFTPortableDocFormat, "%PDF-"},
      {vrEFTHTML40, kHtml},
      {vrEFTVantrelReport70, kReport},
      {vrEFTReportDefinition, ""},
      {vrEFTExactRichText, kRichText},
      {vrEFTXML, "<?xml"},
  };
  installDestination("k7tdisk.so").destinations = {{.name = "Disk file"}};
  KeptReport report(3);
  PrintExportJob* job = nullptr;
  must(report.document().GetPrintExportJob(job));
  ExportOptions& options = job->exportOptions;
  CHECK(options.SetDestinationType(vrEDTDiskFile) == S_OK);
  for (auto [type, beginning] : kCases) {
    CAPTURE(type);
    // Each type has a file of its own, so the check below that no file exists cannot be misled by
    // an earlier format.
    const std::string path = report.folder / std::to_string(type);
    // A format that writes a database takes its target from the data source, the others from the
    // disk file. With the same path in both, the result is read from one place.
    options.diskFileName = options.odbcDataSourceName = path;
    options.odbcExportTableName = "Orders";
    // Even a number without a format, such as 15, is accepted here; it is the export that refuses
    // it.
    CHECK(options.SetFormatType(type) == S_OK);
    const ExportFormatType* row = FindExportFormatType(options.formatType);
    // The row is null for a number that is no format, so it is tested before its library is looked
    // up.
    const bool isInstalled = row && !findLibrary(currentExportTitle(row->library)).empty();
    const HRESULT status = job->Export(Variant(false), IReport::iid);
    if (isInstalled && beginning) {
      CHECK(status == S_OK);
      // substr takes at most the wanted length, so a file that is too short compares unequal
      // instead of throwing.
      CHECK(readFile(path).substr(0, beginning->size()) == *beginning);
    } else {
      // A format that is known but has no library, and vrEFTNoFormat, answer that the library is
      // missing. 15, 16 and 17 have no row and answer that the options are invalid.
      const bool exists = row || type == vrEFTNoFormat;
      CHECK(status == automationStatus(exists ? error::exportLibraryMissing : error::invalidExportOptions));
      CHECK_FALSE(std::filesystem::exists(path));
    }
  }
  // These two loops keep the lists in step: each row of the program's table needs a case above,
  // and each named value of the enumeration needs a row, except vrEFTNoFormat. A format added in
  // one place fails here until the others have it.
  for (const ExportFormatType& row : GetExportFormatTypes())
    CHECK_MESSAGE(std::ranges::count(kCases, row.type, [](auto& one) { return one.first; }), row.type);
  for (const EnumMember& named : std::span(typeVRExportFormatType.values, typeVRExportFormatType.count))
    CHECK_MESSAGE((named.value == vrEFTNoFormat || FindExportFormatType(VRExportFormatType(named.value))),
                  named.value);
}

TEST_CASE_FIXTURE(InstalledExports, "A report without records gives a file of every format") {
  installDestination("k7tdisk.so").destinations = {{.name = "Disk file"}};
  KeptReport report(0);
  PrintExportJob* job = nullptr;
  must(report.document().GetPrintExportJob(job));
  ExportOptions& options = job->exportOptions;
  CHECK(options.SetDestinationType(vrEDTDiskFile) == S_OK);
  options.odbcExportTableName = "Orders";
  for (const ExportFormatType& row : GetExportFormatTypes()) {
    CAPTURE(row.type);
    const std::string path = report.folder / std::to_string(row.type);
    options.diskFileName = options.odbcDataSourceName = path;
    CHECK(options.SetFormatType(row.type) == S_OK);
    const HRESULT status = job->Export(Variant(false), IReport::iid);
    // Only the answer that the library is missing counts as absent. Any other failure leaves this
    // true and fails the next check.
    const bool isThere = status != automationStatus(error::exportLibraryMissing);
    if (isThere) CHECK(status == S_OK);
    CHECK(std::filesystem::exists(path) == isThere);
  }
}

TEST_CASE_FIXTURE(InstalledExports, "A report that stays open has one date in each run, the new day's") {
  installDestination("k7tdisk.so").destinations = {{.name = "Disk file"}};
  // The day is taken once, before the zone changes, and stands as a constant in the formula. The
  // formula then tells how many days the report's own date has moved from it.
  const CalendarDate today = QMGetLocalDate();
  const std::string since = " - Date (" + std::to_string(today.year) + ", " + std::to_string(today.month) +
                            ", " + std::to_string(today.day) + ")";
  // With pagesFirst, the first run on a new day is one with pages, otherwise one without, so each
  // way has to take up the new date by itself.
  for (const std::string date : {"CurrentDate", "PrintDate"})
    for (const bool pagesFirst : {false, true}) {
      CAPTURE(date);
      CAPTURE(pagesFirst);
      KeptReport report(KeptReport::Bare{});
      const MemoryRows rows = makeRows({{"T", "Id", FieldType::Number, 8}},
                                       {{ValueBytes::Of(kNumberScale)}, {ValueBytes::Of(2 * kNumberScale)}});
      report.database().setColumns(rows);
      report.database().setRows(rows);
      RDFieldDefinition& days = report.addFormula("Days", "{T.Id} * (" + date + since + ")");
      report.show(report.details(), days);
      // The sum of the column goes into a section of the report itself. It shows up in the pages
      // as the third number, while the separated values have just the two records.
      report.show(*report.definition().GetSection(AreaKind::Report, 0, 0, false), report.summary(days));

      PrintExportJob* job = nullptr;
      must(report.document().GetPrintExportJob(job));
      ExportOptions& options = job->exportOptions;
      CHECK(options.SetDestinationType(vrEDTDiskFile) == S_OK);
      options.diskFileName = report.folder / "days";
      // Each run writes to the same path, so it also has to succeed over the file of the run
      // before.
      const auto exported = [&](VRExportFormatType type) {
        CHECK(options.SetFormatType(type) == S_OK);
        CHECK(job->Export(Variant(false), IReport::iid) == S_OK);
        return wordsIn(readFile(options.diskFileName));
      };
      const auto check = [&](const char* zone, const std::string& values, const std::string& page) {
        // The zone holds until this call returns. The report and its job stay open across both
        // calls, so a date kept from the first would show in the second.
        const OtherDay day(zone);
        if (pagesFirst) CHECK(exported(vrEFTPaginatedText) == page);
        CHECK(exported(vrEFTCommaSeparatedValues) == "Days " + values);
        CHECK(exported(vrEFTPaginatedText) == page);
      };
      // In TZ a positive offset lies west of UTC, so WEST+24 is a day behind and EAST-24 a day
      // ahead. If today is the 10th, the first gives 9 - 10 = -1; times the ids 1 and 2 that is -1
      // and -2, with the sum -3.
      check("WEST+24", "-1 -2", "-1.00 -2.00 -3.00");
      check("EAST-24", "1 2", "1.00 2.00 3.00");
    }
}

TEST_CASE_FIXTURE(InstalledExports, "What needs no records has its row without any, as on the page") {
  installDestination("k7tdisk.so").destinations = {{.name = "Disk file"}};
  // "1 + 1" reads no field, so its value is written once although there are no records. "{T.Id}"
  // needs a record, and the heading stands alone.
  for (auto& [formula, expected] : {std::pair{"1 + 1", "Shown\r\n2\r\n"}, {"{T.Id}", "Shown\r\n"}}) {
    CAPTURE(formula);
    KeptReport report(KeptReport::Bare{});
    // The table has its column but no rows: the formula can still name {T.Id}.
    const MemoryRows rows = makeRows({{"T", "Id", FieldType::Number, 8}}, {});
    report.database().setColumns(rows);
    report.database().setRows(rows);
    report.show(report.details(), report.addFormula("Shown", formula));
    PrintExportJob* job = nullptr;
    must(report.document().GetPrintExportJob(job));
    ExportOptions& options = job->exportOptions;
    CHECK(options.SetDestinationType(vrEDTDiskFile) == S_OK);
    CHECK(options.SetFormatType(vrEFTCommaSeparatedValues) == S_OK);
    options.diskFileName = report.folder / "shown";
    CHECK(job->Export(Variant(false), IReport::iid) == S_OK);
    CHECK(readFile(options.diskFileName) == expected);
  }
}
