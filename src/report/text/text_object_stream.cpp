// How text objects are stored. After what all objects have:
//
//   archive   the four options of record 165, the count of paragraphs, each paragraph
//   older     1280, paragraphs, simple text, suppress if duplicated
//             1281, the same, then suppress blank lines, most lines
//             in a cross-tab then: 1280, the cross-tab
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "report/definition/report_definition.h"
#include "report/objects/container_ref.h"
#include "report/objects/object_records.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// SerializeEx goes on to the last two options only if it read this version; after the older one
// they keep the values they had.
constexpr uint16_t kArchiveWithLineOptions = kArchiveVersion + 1;

}  // namespace

// All who use a text count on a paragraph, on a run in each, and on a font for each.
void RDTextObject::complete(RDParagraphArray& paragraphs, RDReportDefinition* report) {
  // Called only for an element without a font. Without a report or a font manager it answers null,
  // and SetFont gets that null.
  auto usualFont = [&]() -> LogicalFont* {
    FontManager* fonts = report ? report->GetFontManager() : nullptr;
    return fonts ? GetNewObjectFont(*fonts, NewObjectFontSlot::Text) : nullptr;
  };
  // The order of the steps carries an empty array through: it gets one paragraph, that paragraph
  // gets one element, and the element is then looked at for its font like the others.
  if (paragraphs.IsEmpty()) paragraphs.Add(std::make_unique<RDParagraph>());
  for (auto& paragraph : paragraphs) {
    if (paragraph->GetElements().empty()) paragraph->AddElement(makeRef<RDTextElement>());
    for (auto& element : paragraph->GetElements())
      if (!element->GetFontColour().GetFont()) element->SetFont(usualFont());
  }
}

// The count is stored in 16 bits: 65535 paragraphs still pass, but 65536 would be written as 0.
ErrorCode RDTextObject::checkCounts() const {
  if (paragraphs_.GetSize() > UINT16_MAX) return QMSetError(error::notSupported);
  for (auto& paragraph : paragraphs_)
    if (auto e = paragraph->CheckCounts()) return e;
  return 0;
}

// SaveTSLV and StoreToArchive call this before they write anything, so a text with too many parts
// fails with nothing half stored. The edits come first, since the counts must be those of the
// paragraphs that ReadBackEdits leaves.
ErrorCode RDTextObject::readyToStore() {
  if (auto e = ReadBackEdits()) return e;
  return checkCounts();
}

// The sink knows the direction, so reader and writer share one order of fields. Stopping early
// without `all` is no error: `e` is 0 then.
ErrorCode RDTextObject::transferOptions(FieldSink& sink, bool all) {
  if (auto e = TransferValue(sink, simpleText, As::Word)) return e;
  if (auto e = TransferValue(sink, suppressIfDuplicated_.design(), As::Word); e || !all) return e;
  if (auto e = TransferValue(sink, suppressEmbeddedFieldBlankLines, As::Word)) return e;
  return TransferValue(sink, maxNumberOfLines_.design(), As::Word);
}

// ---- Records

ErrorCode RDTextObject::SaveTSLV(QMTSLVStream& stream) {
  if (auto e = readyToStore()) return e;
  return RDReportObject::SaveTSLV(stream);
}

ErrorCode RDTextObject::SaveFields(QMTSLVStream& stream) {
  FieldSink sink(stream, true);
  if (auto e = RDReportObject::SaveFields(stream)) return e;
  if (auto e = transferOptions(sink)) return e;
  return stream.WriteWord(uint16_t(paragraphs_.GetSize()));
}

ErrorCode RDTextObject::LoadFromStream(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  if (auto e = RDReportObject::LoadFromStream(stream)) return e;
  if (auto e = transferOptions(sink)) return e;
  // The paragraphs come later as records of their own, so the count waits in this member until
  // LoadParts needs it.
  return stream.ReadWord(storedParagraphs_);
}

ErrorCode RDTextObject::SaveParts(QMTSLVStream& stream) {
  if (auto e = RDReportObject::SaveParts(stream)) return e;
  for (auto& paragraph : paragraphs_)
    if (auto e = paragraph->SaveTSLV(stream)) return e;
  return 0;
}

ErrorCode RDTextObject::LoadParts(QMTSLVStream& stream, RDSection* section) {
  if (auto e = RDReportObject::LoadParts(stream, section)) return e;
  // Read into a local array, so that a failure midway leaves the paragraphs that the object had.
  RDParagraphArray read;
  while (read.GetSize() < storedParagraphs_)
    if (auto e = read.Add(std::make_unique<RDParagraph>()).LoadTSLV(stream, this)) return e;
  complete(read, definitionOf(stream));
  replaceParagraphs(std::move(read));
  return 0;
}

// ---- Archives

ErrorCode RDTextObject::SerializeEx(QMArchive& archive) {
  uint16_t version = 0;
  RDParagraphArray read;
  FieldSink sink(archive);
  if (auto e = RDReportObject::SerializeEx(archive)) return e;
  if (auto e = archive.ReadVersion({kArchiveVersion, kArchiveWithLineOptions}, &version)) return e;
  if (auto e = SerializeObjects<RDParagraph>(archive, read)) return e;
  if (auto e = transferOptions(sink, version == kArchiveWithLineOptions)) return e;
  // Backwards, so that a deletion moves only places already looked at. The null entries must be
  // gone before complete, which looks into each paragraph.
  for (int32_t i = read.GetSize(); i-- > 0;)
    if (!read[i]) read.DeleteAt(i);
  complete(read, definitionOf(archive));
  replaceParagraphs(std::move(read));
  return 0;
}

ErrorCode RDTextObject::StoreToArchive(QMArchive& archive) {
  FieldSink sink(archive);
  if (auto e = readyToStore()) return e;
  if (auto e = RDReportObject::StoreToArchive(archive)) return e;
  if (auto e = transferOptions(sink)) return e;
  return WriteParagraphs(archive);
}

ErrorCode RDTextObject::LoadFromArchive(QMArchive& archive, const DataObject* data, RDSection* section) {
  FieldSink sink(archive);
  if (auto e = RDReportObject::LoadFromArchive(archive, data, section)) return e;
  if (auto e = transferOptions(sink)) return e;
  return ReadParagraphs(archive);
}

ErrorCode RDTextObject::WriteParagraphs(QMArchive& archive) const {
  if (auto e = checkCounts()) return e;
  if (auto e = archive.WriteWord(uint16_t(paragraphs_.GetSize()))) return e;
  for (auto& paragraph : paragraphs_)
    if (auto e = paragraph->StoreToArchive(archive)) return e;
  return 0;
}

ErrorCode RDTextObject::ReadParagraphs(QMArchive& archive) {
  uint16_t count = 0;
  RDParagraphArray read;
  if (!GetReportDefinition()) return QMSetError(error::notSupported);
  if (auto e = archive.ReadWord(count)) return e;
  while (read.GetSize() < count)
    if (auto e = read.Add(std::make_unique<RDParagraph>()).LoadFromArchive(archive, *GetSection())) return e;
  // If the archive holds 0 paragraphs and the object has some, nothing is added. If the object has
  // none either, complete makes the one that a text needs.
  if (count || paragraphs_.IsEmpty()) complete(read, GetReportDefinition());
  // Adds to the paragraphs that are there, where SerializeEx and LoadParts replace them. SetAt
  // takes a paragraph out and leaves null in its place, so the size and the remaining indexes
  // hold.
  for (int32_t i = 0; i < read.GetSize(); ++i) AddParagraph(read.SetAt(At{i}, nullptr));
  return 0;
}

// ---- In a cell of a cross-tab

ErrorCode RDTextObjectInCrossTab::SaveFields(QMTSLVStream& stream) {
  return writeInnerRecord(stream, kTextObjectKind, [&] { return RDTextObject::SaveFields(stream); });
}

ErrorCode RDTextObjectInCrossTab::LoadFromStream(QMTSLVStream& stream) {
  return readInnerRecord(stream, kTextObjectKind, [&] { return RDTextObject::LoadFromStream(stream); });
}

ErrorCode RDTextObjectInCrossTab::LoadRecordsInCrossTab(QMTSLVStream& stream, RDReportObject& grid) {
  if (auto e = enterRecord(stream, kind().recordTag)) return e;
  if (auto e = LoadRecords(stream, grid.GetSection())) return e;
  // The offset is taken from the old reference before the new one replaces it.
  SetContainerRef(std::make_unique<RDGridObjectContainerRef>(&grid, GetContainerRef()->GetOffset()));
  return 0;
}

ErrorCode RDTextObjectInCrossTab::SerializeEx(QMArchive& archive) {
  RDReportObject* grid = nullptr;  // its container reference names the same
  if (auto e = RDTextObject::SerializeEx(archive)) return e;
  if (auto e = beginOlderForm(archive)) return e;
  // Read although nothing here uses it, so that the archive stands behind this object for whoever
  // reads next.
  return archive.ReadBorrowedObject(grid);
}

}  // namespace vr
