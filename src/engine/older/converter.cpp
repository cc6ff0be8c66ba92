// Finding out whether a file is an older report, and reading it from its header to its end.
#include "engine/older/converter.h"

#include "database/access/opened_database.h"
#include "database/access/text_lengths.h"
#include "engine/older/next_record.h"
#include "engine/older/record_reader.h"
#include "framework/document/patient_open.h"
#include "framework/document/summary_info.h"
#include "framework/options/options_store.h"
#include "framework/print/printer.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/definition/stored_design.h"
#include "report/document/kept_tables.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"
#include "report/needs/older_reports.h"
#include "report/saved/read_progress.h"
#include "report/sources/data_source_manager.h"

namespace vr {

namespace {

using namespace older;

constexpr std::string_view kContentsName = "CONTENTS";
// In ordinary direct mode a root storage opened for reading must deny writing to others, so
// STGM_SHARE_DENY_NONE depends on STGM_TRANSACTED. Keep the two together.
constexpr uint32_t kReadStorage = STGM_TRANSACTED | STGM_SHARE_DENY_NONE | STGM_READ;
constexpr FileVersion kOldestVersion{0, 8};
// The older designer has six, besides those of groups. More than this many are damage.
constexpr uint16_t kMostSections = 100;

// A version takes five bytes: two 16-bit numbers and one byte for the letter. The writer at offset
// 0 thus fills bytes 0 to 4, the version at 5 fills bytes 5 to 9, and the section count follows at
// 10.
template <auto member>
constexpr StoredField<ReportHeader> versionAt(uint16_t offset) {
  return {offset, 5, [](ReportHeader& header, std::string_view bytes) {
            ByteReader reader(bytes);
            FileVersion& version = header.*member;
            version.major = reader.number<uint16_t>();
            version.minor = reader.number<uint16_t>();
            version.letter = reader.number<uint8_t>();
          }};
}

using H = ReportHeader;
// The first list holds the record lengths, the second the fields with their offsets. The lengths
// fall between fields: a 16-byte header ends where groupSorts begins, and a 26-byte one where
// hasRecords begins, so only the forms from 55 bytes on hold the flags for saved data.
constexpr StoredFields kHeaderForm{
    {16, 18, 22, 26, 55, 59, 63, 65},
    {versionAt<&H::writer>(0),       versionAt<&H::version>(5),      storedAt<&H::sections>(10),
     storedAt<&H::groups>(12),       storedAt<&H::recordSorts>(14),  storedAt<&H::groupSorts>(16),
     storedAt<&H::lines>(18),        storedAt<&H::boxes>(20),        storedAt<&H::hasRecords>(26),
     storedAt<&H::hasSecond>(28),    storedAt<&H::hasThird>(30),     storedAt<&H::hasMemos>(32),
     storedAt<&H::savedFlag>(38),    storedAt<&H::readDay>(39),      storedAt<&H::readSecond>(43),
     storedAt<&H::headerLength>(47), storedAt<&H::recordLength>(49), storedAt<&H::records>(51),
     storedAt<&H::firstFields>(55),  storedAt<&H::secondFields>(57), storedAt<&H::orderSize>(59)}};

struct Margins {
  uint16_t left = 0, right = 0, top = 0, bottom = 0;
};
using M = Margins;
// Four 16-bit numbers at 0, 2, 4 and 6 fill the 8 bytes of the record.
constexpr StoredFields kMargins{
    {8}, {storedAt<&M::left>(0), storedAt<&M::right>(2), storedAt<&M::top>(4), storedAt<&M::bottom>(6)}};

// The error comes back as it is, because a missing stream means something else to each caller:
// ImportFile turns fileNotFound into invalidFileHandle, ImportStorage into notOlderReport.
ErrorCode openContents(IStorage& storage, std::unique_ptr<QMTLVFile>& file) {
  return QMOpenStreamTLVFile(storage, kContentsName, file);
}

// A failure here does not stop the import. It gives 0, which stands for an unknown size and only
// affects how progress is measured.
uint64_t sizeOfFile(const std::string& path) {
  QMFile file;
  uint64_t size = 0;
  if (file.Open(path, CFile::modeRead | CFile::shareDenyNone) || file.GetLength(size)) return 0;
  return size;
}

}  // namespace

ErrorCode importOlderReportFile(RDReportDocument& document, const std::string& path, bool withoutData) {
  return RDLegacyReportConverter::ImportFile(document, path, withoutData);
}

ErrorCode importOlderReportStorage(RDReportDocument& document, IStorage& storage, bool withoutData) {
  return RDLegacyReportConverter::ImportStorage(document, storage, withoutData);
}

// ---- Opening

ErrorCode RDLegacyReportConverter::ImportFile(RDReportDocument& document, const std::string& path,
                                              bool withoutSavedData) {
  // S_FALSE is a success code that says the file exists but is no structured storage. It passes
  // the test for failure and has to be compared by itself.
  const HRESULT kind = StgIsStorageFile(path);
  if (failed(kind)) return QMSetError(QMErrorFromStgError(kind));
  Source source{.path = path};
  std::unique_ptr<QMTLVFile> file;
  if (kind == S_FALSE) {
    // In a plain file the records stand directly in the file, without a storage around them.
    if (auto e = QMOpenDiskFile(path, CFile::modeRead | CFile::shareDenyWrite, file)) return e;
  } else {
    if (HRESULT status = QMOpenStorageWhenFree(path, kReadStorage, source.storage); failed(status))
      return QMSetError(QMErrorFromStgError(status));
    if (auto e = openContents(*source.storage, file))
      return e == error::fileNotFound ? QMSetError(error::invalidFileHandle) : e;
  }
  source.size = sizeOfFile(path);
  const ErrorCode e = Import(document, *file, source, withoutSavedData);
  // Import answers notOlderReport when the first record is no header. For a plain file that
  // becomes invalidTlvRecord; for a file with a storage the answer stays, so callers can tell the
  // two cases apart.
  return e == error::notOlderReport && !source.storage ? QMSetError(error::invalidTlvRecord) : e;
}

// A host may hand over a storage that is still empty: that is no older report.
ErrorCode RDLegacyReportConverter::ImportStorage(RDReportDocument& document, IStorage& storage,
                                                 bool withoutSavedData) {
  std::unique_ptr<QMTLVFile> file;
  if (auto e = openContents(storage, file))
    return e == error::fileNotFound ? QMSetError(error::notOlderReport) : e;
  // The path stays empty, by which Import knows a host's storage, and the size stays 0 for
  // unknown.
  return Import(document, *file, {.storage = ComPtr<IStorage>(&storage)}, withoutSavedData);
}

ErrorCode RDLegacyReportConverter::Import(RDReportDocument& document, QMTLVFile& file, const Source& source,
                                          bool withoutSavedData) {
  // This test must stay ahead of the reset below: up to here the document is untouched, so a
  // caller that gets notOlderReport still has what it had.
  if (!isNext(file, kHeader)) return QMSetError(error::notOlderReport);

  // A new document has a storage of its own. One that was opened from a host's keeps that.
  const ComPtr<IStorage> hosts = source.path.empty() ? document.rootStorage : nullptr;
  // `hosts` holds its own reference to the storage across the reset, and the next line puts it
  // back.
  if (!document.ResetReportDefinition()) return QMSetError(error::memoryFull);
  if (hosts) document.rootStorage = hosts;
  // false: without adding it to the recent files.
  if (!source.path.empty()) document.SetPathName(source.path, false);

  // The constructor binds a reference to the document's current definition, so the converter can
  // only be made after the reset. It is held by pointer so that it can be destroyed before the
  // cleaning up below.
  auto converter = std::make_unique<RDLegacyReportConverter>(document, source.storage.get());
  // The order matters: the records are read first, then the formulas are finished, then the
  // document, and saved data are attached last, since they must suit the complete report.
  const ErrorCode e = guarded([&]() -> ErrorCode {
    if (auto e = converter->Convert(file, source.size, withoutSavedData)) return e;
    // A report opens in spite of formulas that do not compile, but its saved data may not suit them.
    if (document.GetReportDefinition()->FinishLoading()) converter->savedData_ = nullptr;
    if (auto e = document.FinishDocumentLoad()) return e;
    return converter->attachSavedData();
  });
  // Cleaning up may set other errors, so this one is kept, and set again at the end.
  const QMErrorInfoPtr failure = e ? QMMakeCurrentError(e) : QMErrorInfoPtr();
  // The converter refers to the definition and may still own a cross-tab's section, so it has to
  // go before the definition is dropped.
  converter = nullptr;
  if (failure) {  // Nobody is to work on half a report, or to save it in place of the whole one.
    document.SetReportDefinition(nullptr);
    // A host's storage was there before the import and stays with the document even after a
    // failure.
    if (!hosts) document.ReleaseStorage();
  }
  document.SetModified(false);
  return failure ? QMSetCurrentError(failure) : 0;
}

// ---- The order of the records

RDLegacyReportConverter::RDLegacyReportConverter(RDReportDocument& document, IStorage* storage)
    : document_(document), report_(*document.GetReportDefinition()), storage_(storage) {}

// The destructor is defined here because the header only declares SROldFormatRecordReader, and a
// unique_ptr needs the complete type to delete it.
RDLegacyReportConverter::~RDLegacyReportConverter() = default;

// The reading calls follow the order of the records in the file and cannot be exchanged. The steps
// between them work only on what has been read so far.
ErrorCode RDLegacyReportConverter::Convert(QMTLVFile& file, uint64_t totalSize, bool withoutSavedData) {
  if (auto e = kHeaderForm.read(file, kHeader, header_)) return e;
  if (header_.sections > kMostSections) return QMSetError(error::invalidTlvRecord);
  // Letters are dropped on both sides of the comparison, so a file with the current major and
  // minor number passes whatever its letter is.
  const FileVersion version = header_.version.withoutLetter();
  if (version < kOldestVersion || version > kCurrentFileVersion.withoutLetter())
    return QMSetError(error::reportFileVersionNotSupported);
  progress_ = std::make_shared<StatusProgressListener>(true);  // with the report's name
  const bool hasSavedData = header_.hasRecords && header_.hasSecond && header_.hasThird;
  // This has to precede the reading of fields and formulas, which are added to the saved data only
  // if savedData_ exists by then.
  if (hasSavedData && !withoutSavedData) createSavedData();

  if (auto e = readFrame(file)) return e;
  if (auto e = ReadFormulas(file)) return e;
  if (auto e = ReadSortFields(file, header_.recordSorts, true)) return e;
  if (auto e = ReadSortFields(file, header_.groupSorts, false)) return e;

  for (uint16_t i = 0; i < header_.sections; ++i)
    if (auto e = ReadSection(file)) return e;
  // The groups themselves were made in readFrame from the same count. Their own records come only
  // after those of the sections.
  if (auto e = ReadGroups(file, header_.groups)) return e;
  if (auto e = ReadLines(file, header_.lines)) return e;
  if (auto e = ReadBoxes(file, header_.boxes)) return e;
  FitDrawingObjects();

  // When savedData_ is null the records remain unread, and readEnd skips them.
  if (savedData_)
    if (auto e = ReadSavedData(file, totalSize)) return e;
  progress_->OnProgress(1, 1);
  document_.SetSaveDataWithReport(savedData_ != nullptr);

  // The cross-tab's section goes into the last group's pair, or into the report's pair without
  // groups: with 3 groups it is pair 2. Charts that show the cross-tab get their grid here too,
  // ahead of FinishCharts.
  if (auto e = FinishCrossTab()) return e;
  FixReportAreas();
  FixPageAreas();
  if (auto e = readEnd(file)) return e;
  if (auto e = FinishCharts()) return e;
  return checkStoredDesign(report_);
}

// What belongs to the report as a whole.
ErrorCode RDLegacyReportConverter::readFrame(QMTLVFile& file) {
  std::string data;
  // There may be no summary. The title and comments are read all the same, because the file must
  // move past their records.
  SummaryInfo* summary = document_.GetSummaryInfo();
  if (isNext(file, kTitle)) {
    if (auto e = readRecord(file, kTitle, data)) return e;
    if (summary) summary->SetTitle(textOf(data));
  }
  if (isNext(file, kComments)) {
    if (auto e = readRecord(file, kComments, data)) return e;
    if (summary) summary->SetComments(textOf(data));
  }
  std::string recordSelection, groupSelection;  // Two records with the same tag, in this order.
  if (auto e = ReadSelectionFormula(file, kSelectionText, recordSelection)) return e;
  if (auto e = ReadSelectionFormula(file, kSelectionText, groupSelection)) return e;

  std::unique_ptr<DBDatabaseDefinition> database;
  if (auto e = readDatabase(file, database)) return e;
  // The printer's records are read even for a subreport, which then discards the result, so that
  // the next record is the right one.
  std::unique_ptr<Printer> printer = readPrinter(file);
  // A subreport is laid out for the main report's printer.
  if (!printer || document_.IsSubreport()) printer = CreateDefaultPrinter();
  PageMargins margins;
  // Without this record the margins keep the defaults of PageMargins.
  if (isNext(file, kPageMargins)) {
    Margins stored;
    if (auto e = kMargins.read(file, kPageMargins, stored)) return e;
    margins = {stored.left, stored.right, stored.top, stored.bottom};
  }

  // true: with a page header and footer.
  if (auto e = report_.Initialize(std::move(database), std::move(printer), true)) return e;
  report_.SetPageMargins(margins);
  // Both texts have waited in local strings, since they precede the database in the file while the
  // report is initialized only with the database and printer at hand.
  report_.GetRecordSelectionFormula()->SetFormulaText(std::move(recordSelection));
  report_.GetGroupSelectionFormula()->SetFormulaText(std::move(groupSelection));
  document_.fileVersion = header_.version;
  return CreateGroups(header_.groups);
}

ErrorCode RDLegacyReportConverter::readDatabase(QMTLVFile& file,
                                                std::unique_ptr<DBDatabaseDefinition>& database) {
  std::string data;
  std::unique_ptr<QMTLVFile> records;
  // The data of this one record are a series of records themselves, so they are opened as a file
  // in memory and loaded from there.
  if (auto e = readRecord(file, kDatabase, data)) return e;
  if (auto e = QMOpenMemoryTLVFile(std::move(data), records)) return e;
  database = std::make_unique<DBDatabaseDefinition>(&document_);
  database->SetReportPath(FileOfTables(document_));
  if (auto e = database->LoadFromStream(*records)) return e;
  DBWidenTextColumns(database->GetOpenedDatabase().Connection());
  return 0;
}

// No error leaves this method: a printer record that cannot be read counts as absent. Settings
// without names give the default printer with that paper, and neither of them gives null, for
// which readFrame takes the default printer.
std::unique_ptr<Printer> RDLegacyReportConverter::readPrinter(QMTLVFile& file) {
  std::optional<DEVNAMES> names;
  std::optional<DEVMODE> settings;
  std::string data;
  if (isNext(file, kPrinterNames) && !readRecord(file, kPrinterNames, data))
    names = DEVNAMES::fromBytes(data);
  if (isNext(file, kPrinterSettings) && !readRecord(file, kPrinterSettings, data))
    settings = DEVMODE::fromBytes(data);
  const DEVMODE* paper = settings ? &*settings : nullptr;
  if (!names) return paper ? CreateDefaultPrinterWithDevMode(paper) : nullptr;
  // Strict (true) gives only the printer itself. Where it is not installed, a stand-in keeps its name and its
  // paper.
  if (auto printer = CreatePrinterForReport(names->driver, names->device, names->port, paper, true))
    return printer;
  return CreatePrinterForReport(names->driver, names->device, {}, paper, false);
}

// What follows the layout. Older files end before it.
ErrorCode RDLegacyReportConverter::readEnd(QMTLVFile& file) {
  // Saved data that nobody wants are still there.
  uint16_t tag = 0, length = 0;
  ErrorCode e;
  // Peeking does not consume a record, so the loop stops in front of the first one of another
  // kind, and `tag` still names it for the test of the column layout below.
  while (!(e = file.PeekRecordHeader(tag, length)) &&
         (tag == kSavedRecords || tag == kSavedMemos || tag == kSavedOrder))
    if ((e = file.SkipRecord())) return e;
  // A file that ends here is complete. The field lists and the ordering of the group sorts are
  // then left out, whatever counts the header gives.
  if (e) return e == error::endOfFile ? 0 : e;

  if (tag == kColumnLayout)
    if ((e = ReadMultiColumnLayout(file))) return e;
  if ((e = ReadFieldList(file, header_.firstFields))) return e;
  if ((e = ReadFieldList(file, header_.secondFields))) return e;
  OrderGroupSortFields();
  return 0;
}

}  // namespace vr
