/*
 * Puts report objects on the clipboard or into a drag, and makes new objects from such data. Each
 * object travels in its archive form, with a descriptor of fixed size beside it that can be read
 * without loading the object. Single objects and groups use separate formats, but readObject loads
 * and checks the objects of both. Results are handed over only after everything has been read, so
 * a failure leaves the caller with none.
 */
#include "report/objects/object_clipboard.h"

#include "framework/files/memory_file.h"
#include "framework/objects/archived_class.h"
#include "platform/base/units.h"
#include "platform/ole/byte_reader.h"
#include "platform/ole/object_descriptor.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/definition/stored_design.h"
#include "report/document/report_document.h"
#include "report/fields/field_definition.h"
#include "report/objects/guideline.h"
#include "report/objects/home_report.h"
#include "report/objects/ole_object.h"

namespace vr {
namespace {

// Serves both as the registered format name and as the source named in the OLE descriptor, so a
// change here alters both.
constexpr char kObjectFormatName[] = "Vantrel Reports Object";
// One less than the 100 places in the descriptor block, so at least one empty place always follows
// the last descriptor.
constexpr size_t kMostObjects = 99;

// The block reaches the data source only after `write` and Close have both succeeded. Closing
// comes before Detach, since the archive may still hold bytes that the file has not received.
template <class Write>
ErrorCode offerArchive(COleDataSource& source, ClipFormat format, QMDocBase* document, Write write) {
  return guarded([&]() -> ErrorCode {
    QMMemFile file;
    QMArchive archive(file, CArchive::store, document, true);
    if (auto e = write(archive)) return e;
    if (auto e = archive.Close()) return e;
    source.CacheGlobalData(format, file.Detach());
    return 0;
  });
}

// A missing format is read as an empty block, so callers that want to treat absence differently
// must ask for the format first. The section only supplies the document for the archive and may be
// null.
template <class Read>
ErrorCode readArchive(const DataObject& data, ClipFormat format, RDSection* section, Read read) {
  return guarded([&]() -> ErrorCode {
    QMMemFile file(data.data(format).value_or(""));
    QMArchive archive(file, CArchive::load, section ? section->GetDocument() : nullptr, true);
    return read(archive);
  });
}

// Refuses objects that cannot be copied: they need an owner, which a paste does not give them.
ErrorCode readObject(QMArchive& archive, const DataObject* data, RDSection* section,
                     std::unique_ptr<RDReportObject>& result) {
  // The result stays null until the object has been loaded and checked. A half-loaded object is
  // deleted on the way out.
  result = nullptr;
  std::unique_ptr<RDReportObject> object;
  if (auto e = CreateArchived(archive, object)) return e;
  // Asked before loading, as the class alone has been made by now.
  if (!object->CanCopy()) return QMSetError(error::notSupported);
  if (auto e = guarded([&] { return object->LoadFromArchive(archive, data, section); })) return e;
  if (auto e = checkStoredObject(*object)) return e;
  result = std::move(object);
  return 0;
}

// The form of this block is fixed: other programs get the report's path where the name of the type would
// stand, and the name of our format as the source.
std::string oleDescriptor(const RDReportObject& object, std::optional<Point> drag) {
  // Sizes are converted from twips, but the drag point already comes in hundredths of a millimetre
  // and goes in as it is. ReportObjectDescriptor does the reverse and brings the point to twips.
  const Size full = object.GetFullRect().size();
  QMDocBase* document = object.GetDocument();
  return writeObjectDescriptor({.size = {hundredthsOfTwips(full.cx), hundredthsOfTwips(full.cy)},
                                .point = drag.value_or(Point{}),
                                .userType = document ? document->GetRootDocument().GetPathName() : "",
                                .source = kObjectFormatName});
}

}  // namespace

ClipFormat objectClipboardFormat() {
  return RegisterClipboardFormat(kObjectFormatName);
}
ClipFormat descriptorClipboardFormat() {
  return RegisterClipboardFormat("Vantrel Reports Object Descriptor");
}
ClipFormat objectsClipboardFormat() {
  return RegisterClipboardFormat("MultiVantrelObjects");
}
ClipFormat descriptorsClipboardFormat() {
  return RegisterClipboardFormat("MultiVantrelObjectDescriptors");
}

// All measures end up in twips. The content's place is relative to the full rectangle: an object
// at (300, 200) whose full rectangle starts at (280, 190) gives (20, 10). An object without a
// baseline gets kNoPosition.
ReportObjectDescriptor::ReportObjectDescriptor(const RDReportObject& object, std::optional<Point> drag)
    : content(object.GetSize()),
      full(object.GetFullRect().size()),
      contentInFull(object.GetPosition() - object.GetFullRect().topLeft()),
      dragPoint(drag ? Point{twipsOfHundredths(drag->x), twipsOfHundredths(drag->y)} : Point{}),
      baseline(object.GetBaseline().value_or(kNoPosition)),
      fieldKind(object.IsCrossTabObject()),
      analysis(object.GetAnalysisData()),
      canCopy(object.CanCopy()),
      isField(object.IsFieldObject()),
      kindClass(object.GetKindClass()) {
  // Replaces the cross-tab flag set above. A field without a definition keeps that flag.
  if (isField && object.GetFieldDefinition())
    fieldKind = uint16_t(object.GetFieldDefinition()->GetStorageKind());
}

// The types of the loop variables fix the width of each number: 2 bytes of size, 9 numbers of 4
// bytes and 6 of 2 make 2 + 36 + 12 = 50. A new member must change kSize too, since copyObjects
// pads by it.
std::string ReportObjectDescriptor::bytes() const {
  std::string block;
  appendNumber(block, kSize);
  for (int32_t n : {content.cx, content.cy, full.cx, full.cy, contentInFull.x, contentInFull.y, dragPoint.x,
                    dragPoint.y, baseline})
    appendNumber(block, n);
  for (uint16_t n : {fieldKind, analysis.kind, analysis.hasInstances, canCopy, isField, kindClass})
    appendNumber(block, n);
  return block;
}

// The object itself goes first, then its home report, then the descriptors. An error stops the
// sequence but does not take back the blocks already offered.
ErrorCode RDReportObject::CopyToClipboard(COleDataSource& source, std::optional<Point> drag) {
  if (auto e = CopyToDataSource(source, drag)) return e;
  if (auto e = offerHomeReport(source, GetReportDefinition())) return e;
  return guarded([&] {
    source.CacheGlobalData(descriptorClipboardFormat(), ReportObjectDescriptor(*this, drag).bytes());
    const ClipFormat standard = RegisterClipboardFormat("Object Descriptor");
    // A standard descriptor that CopyToDataSource has already put there is kept.
    if (!source.has(standard)) source.CacheGlobalData(standard, oleDescriptor(*this, drag));
  });
}

ErrorCode RDReportObject::CopyToDataSource(COleDataSource& source, std::optional<Point>) {
  return offerArchive(source, objectClipboardFormat(), GetDocument(),
                      [&](QMArchive& archive) { return StoreToArchive(archive); });
}

ErrorCode RDReportObject::CreateFromArchive(QMArchive& archive, RDSection* section,
                                            std::unique_ptr<RDReportObject>& result) {
  return readObject(archive, nullptr, section, result);
}

// Our own format is preferred to OLE data. If the data hold neither, this returns 0 with a null
// result, so callers must test the result as well as the error.
ErrorCode RDReportObject::CreateFromDataObject(const DataObject& data, RDSection* section,
                                               std::unique_ptr<RDReportObject>& result) {
  result = nullptr;
  if (data.has(objectClipboardFormat()))
    return CreateFromClipboardFormat(data, objectClipboardFormat(), section, result);
  return RDOleObject::CanCreateFromData(data) ? RDOleObject::CreateFromData(data, section, result) : 0;
}

ErrorCode RDReportObject::CreateFromClipboardFormat(const DataObject& data, uint16_t format,
                                                    RDSection* section,
                                                    std::unique_ptr<RDReportObject>& result) {
  result = nullptr;
  if (format != objectClipboardFormat())
    return QMSetError(error::notImplemented);  // no other holds an object
  // Unlike CreateFromArchive, this hands the data object on, so that an object can find data
  // stored beside its block.
  return readArchive(data, format, section,
                     [&](QMArchive& archive) { return readObject(archive, &data, section, result); });
}

// The count leads both blocks, and both list the objects in the same order, so the descriptor at
// an index belongs to the object at that index. The first object's document serves the archive for
// all of them.
ErrorCode copyObjects(std::span<RDReportObject* const> objects, COleDataSource& source,
                      std::optional<Point> drag) {
  if (objects.empty() || objects.size() > kMostObjects) return 0;
  const auto count = uint16_t(objects.size());
  auto write = [&](QMArchive& archive) -> ErrorCode {
    if (auto e = archive.WriteWord(count)) return e;
    for (RDReportObject* object : objects)
      if (auto e = object->StoreToArchive(archive)) return e;
    return 0;
  };
  if (auto e = offerArchive(source, objectsClipboardFormat(), objects[0]->GetDocument(), write)) return e;
  return guarded([&] {
    std::string block;
    appendNumber(block, count);
    for (RDReportObject* object : objects) block += ReportObjectDescriptor(*object, drag).bytes();
    // Fills the unused places with zeros, so the block has the same length for any count. Three
    // objects leave 97 places, or 4850 bytes, and the whole takes 2 + 100 * 50 = 5002.
    block.append((kMostObjects + 1 - objects.size()) * ReportObjectDescriptor::kSize, '\0');
    source.CacheGlobalData(descriptorsClipboardFormat(), std::move(block));
  });
}

// `sectionOf` is asked for index 0 before the count is known, and again for each object, so it
// must bear repeated calls and an index 0 that turns out to have no object.
ErrorCode pasteObjects(const DataObject& data, const std::function<RDSection*(size_t)>& sectionOf,
                       std::vector<std::unique_ptr<RDReportObject>>& result) {
  result.clear();
  return readArchive(data, objectsClipboardFormat(), sectionOf(0), [&](QMArchive& archive) -> ErrorCode {
    uint16_t count;
    if (auto e = archive.ReadWord(count)) return e;
    // Checked before the vector is sized, as the count comes from the data.
    if (count > kMostObjects) return QMSetError(error::notSupported);
    // Objects gather in a local vector. If one fails, those made before it are deleted and the
    // result stays empty.
    std::vector<std::unique_ptr<RDReportObject>> objects(count);
    for (size_t i = 0; i < count; ++i)
      if (auto e = readObject(archive, nullptr, sectionOf(i), objects[i])) return e;
    result = std::move(objects);
    return 0;
  });
}

}  // namespace vr
