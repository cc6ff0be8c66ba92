/*
 * Collects what a formatted page uses and writes it as a sequence of tagged records. First the
 * page's parts are registered through the Add methods, which put them into tables; the records
 * then refer to them by their index there. BeginPage sets the report on which the header and the
 * pictures depend, WriteHeader writes the tables, WriteSubreportPages the nested pages, and
 * WritePictures ends the stream. The tables are written once, so an addition after WriteHeader
 * would give an index that no reader can find. Each step returns an error code, and the first one
 * that isn't 0 stops the writing.
 */
#include "output/content/page_content_stream.h"

#include "database/access/report_options.h"
#include "framework/print/printer.h"
#include "output/content/page_picture.h"
#include "output/content/page_reader_api.h"
#include "output/formatting/formatted_page.h"
#include "report/definition/report_definition.h"
#include "report/formats/border.h"
#include "report/objects/report_object.h"
#include "values/format_values.h"

namespace vr {
namespace {

// These numbers stand in the stream, so readers depend on them. The layout in the header has
// further tags, such as 9 and 46, that must not be used again here.
enum Tag : uint16_t {
  EndOfContent = 0,
  HeaderStart = 1,
  HeaderEnd = 2,
  MainPictureCount = 3,
  SubreportStart = 5,
  SubreportEnd = 6,
  ReportObjectsStart = 7,
  ReportObjectsEnd = 8,
  SubreportPageStart = 11,
  SubreportPageEnd = 12,
  PicturesStart = 70,
  PicturesEnd = 71,
  PictureRecord = 72,
  GroupsStart = 74,
  GroupsEnd = 75,
  GroupRecord = 76,
  PrinterRecord = 81,
  ReportOptionsRecord = 82,
  GridLineRecord = 87,
  SectionsStart = 89,
  SectionsEnd = 90,
};

// A positive percentage or one of the two codes for fitting goes into the same 16-bit number. Any
// start other than the two fitting ones gives 100.
int16_t startingZoom(DBReportOptions::PreviewStart start) {
  return start == DBReportOptions::PreviewStart::FitPage    ? int16_t(kFitPage)
         : start == DBReportOptions::PreviewStart::FitWidth ? int16_t(kFitWidth)
                                                            : int16_t(100);
}

template <class T>
bool areEqual(const T& a, const T& b) {
  return a == b;
}

}  // namespace

// The fonts, object formats and borders each get a test of equality, so that two objects with the
// same look share one entry. Fonts compare through IsEqual, the other two through their operator.
PFPageContentStream::PFPageContentStream(QMFileBase* file)
    : PageContentWriter(file),
      fonts_([](const RDFontColourInstance& a, const RDFontColourInstance& b) { return a.IsEqual(b); }),
      objectFormats_(areEqual),
      borders_(areEqual) {
  // Without this the option would read as 0, which is what an unset key answers.
  SetOption(PageOption::Images, vrDIBImageType);
}
PFPageContentStream::~PFPageContentStream() = default;

std::unique_ptr<PFPageContentStream> PFPageContentStream::Create(QMFileBase* file) {
  return std::make_unique<PFPageContentStream>(file);
}

// ---- What the page uses

void PFPageContentStream::AddFieldFormat(const RDReportObject& object, const RDFieldFormatInstance* format) {
  // The key is the pair of object and format, so one format used by two objects takes two entries.
  // The index is the vector's size before the format is appended. A repeated pair inserts nothing
  // and leaves both containers in step; a null format is ignored.
  if (format && fieldFormatIndexes_.try_emplace({&object, format}, int16_t(fieldFormats_.size())).second)
    fieldFormats_.push_back(format);
}

int16_t PFPageContentStream::GetFieldFormatIndex(const RDReportObject& object,
                                                 const RDFieldFormatInstance* format) {
  // The search compares addresses, so the caller must pass the same object and format with which
  // it was added. An equal copy gives -1.
  const auto found = fieldFormatIndexes_.find({&object, format});
  return found == fieldFormatIndexes_.end() ? int16_t(-1) : found->second;
}

// The objects of a report stand in the order of their kinds.
void PFPageContentStream::AddReportObject(RDReportObject& object) {
  // An object of a lower kind can take its place before others added earlier and move their
  // indexes. Ask for an index only when all objects are added.
  objects_.Add(object.GetReportDefinition(), object, [](const RDReportObject& a, const RDReportObject& b) {
    return a.GetExportKind() < b.GetExportKind();
  });
}

void PFPageContentStream::AddPicture(PFFormattedObject& object) {
  pictures_.Add(object.GetReportObject().GetReportDefinition(), object);
}

void PFPageContentStream::AddSubreportObject(SubreportOnPage& object) {
  // An object counts once, however often it is added. Leaving here also keeps its page from
  // registering its resources a second time.
  if (std::ranges::find(subreports_, &object) != subreports_.end()) return;
  const auto last = std::find_if(subreports_.rbegin(), subreports_.rend(), [&](const SubreportOnPage* one) {
    return &one->GetSubreportOnPage() == &object.GetSubreportOnPage();
  });
  // The new object goes behind the last one of the same report: A1, B1 and then A2 give A1, A2,
  // B1. WriteSubreportPages and WritePictures start a new group wherever the report changes, so
  // they need this order. As an insertion moves later entries, indexes hold only when all are
  // added. For a report not seen yet, last.base() would be the beginning, hence the explicit end.
  subreports_.insert(last == subreports_.rend() ? subreports_.end() : last.base(), &object);
  if (const PFFormattedPage* page = object.GetPageOfSubreport()) page->RegisterResources(*this);
}

void PFPageContentStream::AddSection(RDSection& section) {
  sections_.Add(section.GetReportDefinition(), section);
}

int16_t PFPageContentStream::AddGridLines(const GridLineFormat& format) {
  const auto found = std::ranges::find(gridLines_, format);
  // For a new format this is the size of the table, which is the place it gets next. It is worked
  // out before push_back, which may make the iterator invalid. Entries are only appended, so the
  // index stays good.
  const auto index = int16_t(found - gridLines_.begin());
  if (found == gridLines_.end()) gridLines_.push_back(format);
  return index;
}

// The groups of a subreport have paths like those of the report around it, but other names.
void PFPageContentStream::AddGroupPathItem(const RDSection& section, const GroupPath& path,
                                           std::string name) {
  // Before BeginPage report_ is null and the sections of a report don't match it, so groups must
  // be added after that call. The first name given for a path stays.
  if (section.GetReportDefinition() == report_ && GetGroupPathIndex(path) < 0)
    groups_.push_back({path, std::move(name)});
}

// ---- Indexes

int16_t PFPageContentStream::GetReportObjectIndex(const RDReportObject& object) {
  return objects_.GetIndex(object.GetReportDefinition(), object);
}

int16_t PFPageContentStream::GetPictureIndex(const PFFormattedObject& object) {
  return pictures_.GetIndex(object.GetReportObject().GetReportDefinition(), object);
}

int16_t PFPageContentStream::GetSubreportObjectIndex(const SubreportOnPage& object) {
  const auto found = std::ranges::find(subreports_, &object);
  return found == subreports_.end() ? int16_t(-1) : int16_t(found - subreports_.begin());
}

int16_t PFPageContentStream::GetSectionIndex(const RDSection& section) const {
  return sections_.GetIndex(section.GetReportDefinition(), section);
}

int16_t PFPageContentStream::GetGroupPathIndex(const GroupPath& path) const {
  const auto found = std::ranges::find(groups_, path, &GroupItem::path);
  return found == groups_.end() ? int16_t(-1) : int16_t(found - groups_.begin());
}

uint16_t PFPageContentStream::GetPictureCount(const RDReportDefinition& report) const {
  return uint16_t(pictures_.Of(&report).size());
}

// ---- Writing

void PFPageContentStream::BeginPage(RDReportDefinition& report, bool withPlaceHolders) {
  // The first report stays the main one, even if a later call brings the report of a subreport.
  // The flag for place holders follows the latest call.
  if (!report_) report_ = &report;
  withPlaceHolders_ = withPlaceHolders;
}

ErrorCode PFPageContentStream::WriteMark(uint16_t tag) {
  return WriteRecord(tag, 0, [] { return ErrorCode{}; });
}

// Needs BeginPage first, as report_ is used without a test.
ErrorCode PFPageContentStream::WriteHeader() {
  if (auto e = WriteMark(HeaderStart)) return e;
  if (auto e = writeTables()) return QMSetError(error::pageHeaderNotWritten, e);
  if (auto e = WriteMark(HeaderEnd)) return e;

  if (auto e = WriteRecord(MainPictureCount, 1, [&]() -> ErrorCode {
        if (auto e = WriteCompactWord(0)) return e;  // the report's number; subreports count from 1
        return WriteCompactWord(GetPictureCount(*report_));
      }))
    return e;
  // Only the main report's objects belong here. Those of each subreport follow its own start
  // record in WriteSubreportPages.
  if (auto e = writeReportObjects(*report_)) return e;

  if (auto e = WriteMark(GroupsStart)) return e;
  for (const GroupItem& group : groups_)
    if (auto e = WriteRecord(GroupRecord, 2, [&]() -> ErrorCode {
          // The count tells readers how many entries come before the name: a path with the entries
          // 3 and 1 is written as 2, 3, 1 and then the name.
          if (auto e = WriteCompactWord(group.path.count)) return e;
          for (uint16_t level = 0; level < group.path.count; ++level)
            if (auto e = WriteCompactULong(group.path.entry[level])) return e;
          return WriteStringInCharset(group.name);
        }))
      return e;
  if (auto e = WriteMark(GroupsEnd)) return e;

  if (auto e = WriteMark(SectionsStart)) return e;
  for (RDSection* section : sections_.Of(report_))
    if (auto e = section->WriteFormattedName(*this)) return e;
  return WriteMark(SectionsEnd);
}

// Each table is written in the order of its indexes. The loops must keep that order, because the
// page's objects refer to the entries by number.
ErrorCode PFPageContentStream::writeTables() {
  if (auto e = writeReportOptions()) return e;
  if (auto e = writePrinter()) return e;
  for (auto* format : objectFormats_)
    if (auto e = WritePageContent(*this, *format)) return e;
  for (auto* font : fonts_)
    if (auto e = font->WritePageContent(*this)) return e;
  // Only the lowest bit of the option counts here.
  for (auto* format : fieldFormats_)
    if (auto e = format->WritePageContent(*this, GetOption(PageOption::WholeFormats) & 1)) return e;
  for (auto* border : borders_)
    if (auto e = WritePageContent(*this, *border)) return e;
  // The record holds a style and a colour but no index, so a reader knows a format only by its
  // place in the sequence.
  for (const GridLineFormat& format : gridLines_)
    if (auto e = WriteRecord(GridLineRecord, 1, [&]() -> ErrorCode {
          if (auto e = WriteCompactWord(format.style)) return e;
          return WriteDWord(uint32_t(format.colour));
        }))
      return e;
  return 0;
}

ErrorCode PFPageContentStream::writeReportOptions() {
  const DBReportOptions& options = report_->GetDatabaseOptions();
  return WriteRecord(ReportOptionsRecord, 1, [&]() -> ErrorCode {
    if (auto e = WriteByte(options.createGroupTree)) return e;
    return WriteShort(startingZoom(options.previewStart));
  });
}

// A report without a printer still gets this record, with empty names and the paper size set
// below, so the layout is the same in both cases.
ErrorCode PFPageContentStream::writePrinter() {
  DEVNAMES names;
  std::optional<DEVMODE> settings;
  if (const Printer* printer = report_->GetPrinter()) printer->GetDeviceNames(names, settings);
  DEVMODE known = {.paperSize = 1};  // DMPAPER_LETTER, where the printer tells none
  if (settings) known.take(*settings);
  return WriteRecord(PrinterRecord, 2, [&]() -> ErrorCode {
    for (const std::string* name : {&names.device, &names.driver, &names.port})
      if (auto e = WriteStringInCharset(*name)) return e;
    for (int16_t word : {known.orientation, known.paperSize, known.paperLength, known.paperWidth})
      if (auto e = WriteShort(word)) return e;
    return 0;
  });
}

ErrorCode PFPageContentStream::writeReportObjects(const RDReportDefinition& report) {
  if (auto e = WriteMark(ReportObjectsStart)) return e;
  for (RDReportObject* object : objects_.Of(&report))
    if (auto e = object->WriteBounds(*this)) return e;
  return WriteMark(ReportObjectsEnd);
}

// Walks the subreport objects, which stand together by report, and opens a group when the report
// changes. A1, A2, B1 give: start 1, two pages, end, start 2, one page, end. Without subreports
// nothing is written.
ErrorCode PFPageContentStream::WriteSubreportPages() {
  const RDReportDefinition* report = nullptr;
  uint16_t number = 0;
  withinPage_ = true;
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    for (size_t i = 0; i < subreports_.size(); ++i) {
      if (RDReportDefinition& next = subreports_[i]->GetSubreportOnPage(); report != &next) {
        if (auto e = report ? WriteMark(SubreportEnd) : 0) return e;
        report = &next;
        if (auto e = WriteRecord(SubreportStart, 1, [&]() -> ErrorCode {
              // Reports are counted here, not objects. The number is raised first because 0
              // belongs to the main report.
              if (auto e = WriteCompactWord(++number)) return e;
              return WriteCompactWord(GetPictureCount(next));
            }))
          return e;
        if (auto e = writeReportObjects(next)) return e;
      }
      if (PFFormattedPage* page = subreports_[i]->GetPageOfSubreport()) {
        if (auto e = page->Save(*this, uint16_t(i))) return e;
        continue;
      }
      // Readers count the pages to find their objects, so an object without a page gets an empty one.
      if (auto e = WriteRecord(SubreportPageStart, 1, [&] { return WriteCompactWord(0); })) return e;
      if (auto e = WriteMark(SubreportPageEnd)) return e;
    }
    return report ? WriteMark(SubreportEnd) : 0;
  });
  // The early returns above leave only the lambda, so the flag is reset after a failure too.
  withinPage_ = false;
  return failure;
}

// The group of a report's pictures has the number of its first subreport object, counted from 1.
ErrorCode PFPageContentStream::WritePictures() {
  if (auto e = writePictures(*report_, 0)) return e;
  const RDReportDefinition* report = nullptr;
  for (size_t i = 0; i < subreports_.size(); ++i) {
    const RDReportDefinition& next = subreports_[i]->GetSubreportOnPage();
    // The exchange remembers this report and answers the one before it, so only the first object
    // of each report writes pictures.
    if (std::exchange(report, &next) == &next) continue;
    // For A1, A2, B1 the groups are 1 and 3, while the start records of the same subreports have
    // the numbers 1 and 2. The two must not be mixed up.
    if (auto e = writePictures(next, uint16_t(i + 1))) return e;
  }
  return WriteMark(EndOfContent);
}

ErrorCode PFPageContentStream::writePictures(const RDReportDefinition& report, uint16_t group) {
  if (auto e = WriteRecord(PicturesStart, 1, [&] { return WriteCompactWord(group); })) return e;
  // The printer of the main report serves for the pictures of subreports as well. Without one the
  // reference is null.
  QMDrawContext* reference = report_->GetPrinter() ? &report_->GetPrinter()->GetDrawContext() : nullptr;
  uint16_t index = 0;
  for (PFFormattedObject* object : pictures_.Of(&report)) {
    Block picture;
    ErrorCode failure;
    // An analysis object is never copied: it becomes a metafile if vectors are kept, and otherwise
    // a bitmap at pictureZoom. Other objects are copied if pictures are kept. With keepsVectors
    // alone they are drawn as bitmaps too.
    if (keepsPictures && !object->IsAnalysisObject())
      failure = copyPictureOfPage(*object, keepsVectors, reference, picture);
    else if (keepsVectors && object->IsAnalysisObject())
      failure = recordPictureOfPage(*object, reference, picture);
    else
      failure = drawPictureOfPage(*object, pictureZoom, reference, picture);
    if (!failure)
      failure = WriteRecord(PictureRecord, 4, [&]() -> ErrorCode {
        // Counts from 0 within each report and goes up with each picture written, in the same
        // order of pictures_ from which GetPictureIndex answers.
        if (auto e = WriteCompactWord(index++)) return e;
        return WriteBytes(picture->data(), picture->size());
      });
    if (failure) return QMSetError(error::pagePictureNotWritten, failure);
  }
  return WriteMark(PicturesEnd);
}

// Writes a value without its type, so the reader must know the type from elsewhere. Signed numbers
// go out through the unsigned type of the same size, which keeps their bits.
ErrorCode PFPageContentStream::WriteValue(FieldType type, const void* bytes) {
  if (!bytes) return QMSetError(error::notSupported);
  switch (type) {
    case FieldType::Int8s:
    case FieldType::Int8u: return WriteByte(valueAs<uint8_t>(bytes));
    case FieldType::Int16s:
    case FieldType::Int16u:
    case FieldType::Boolean: return WriteWord(valueAs<uint16_t>(bytes));
    case FieldType::Int32s:
    case FieldType::Int32u:
    case FieldType::Date:
    case FieldType::Time: return WriteDWord(valueAs<uint32_t>(bytes));
    case FieldType::Number:
    // Numbers are held multiplied by kNumberScale. The stream gets the plain value.
    case FieldType::Currency: return WriteDouble(valueAs<double>(bytes) / kNumberScale);
    case FieldType::String: return WriteStringInCharset(valueText(bytes));
    case FieldType::DateTime: {
      const auto both = valueAs<std::array<uint32_t, 2>>(bytes);
      if (auto e = WriteDWord(both[0])) return e;
      return WriteDWord(both[1]);
    }
    // Other types write nothing and count as success.
    default: return 0;
  }
}

}  // namespace vr
