// How objects are stored.
//
//   records   kind { 158 { width, height, insets, name, [XML tag] } the kind's fields }
//             container   object format   border   the kind's parts   end mark
//   archive   class, size, insets, object format, border, name, XML tag, the kind's fields
//   older     name, 1280, container, connections, a number, size, insets, object format, border
#include "framework/objects/archived_class.h"
#include "report/bands/design_limits.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/formats/border.h"
#include "report/needs/charts.h"
#include "report/needs/grids.h"
#include "report/objects/blob_object.h"
#include "report/objects/container_ref.h"
#include "report/objects/drawing_object.h"
#include "report/objects/field_object.h"
#include "report/objects/group_options.h"
#include "report/objects/guideline.h"
#include "report/objects/object_format.h"
#include "report/objects/object_records.h"
#include "report/objects/ole_object.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

constexpr uint16_t kCommonTag = 158;
// Kinds that the table below does not list; createGridOrAnalysisObject makes their objects.
constexpr uint16_t kGridAndAnalysisTags[] = {180, 182, 185, 187};

// The kinds that makeForTag can make by itself. Those for cells of a cross-tab are not among them,
// so their tags are not accepted here.
constexpr const ObjectKind* kSectionKinds[] = {
    &kFieldObjectKind,     &kTextObjectKind, &kLineObjectKind,      &kBoxObjectKind,
    &kBlobFieldObjectKind, &kOleObjectKind,  &kSubreportObjectKind,
};

// Pairs each class with its name in archives. If a class is renamed in the code, its string must
// stay, or stored reports no longer find it.
constexpr ArchivedClass kArchivedClasses[] = {
    archived<RDReportObjectFormat>("RDReportObjectFormat"),
    archived<RDSectionContainerRef>("RDSectionContainerRef"),
    archived<RDGridObjectContainerRef>("RDGridObjectContainerRef"),
    archived<RDGridSectionHeadingContainerRef>("RDGridSectionHeadingContainerRef"),
    archived<RDTextContainerRef>("RDTextContainerRef"),
    archived<RDReportContainerRef>("RDReportContainerRef"),
    archived<RDGuidelineConnection>("RDGuidelineConnection"),
    archived<RDHorizontalGuideline>("RDHorizontalGuideline"),
    archived<RDVerticalGuideline>("RDVerticalGuideline"),
    archived<RDLineObject>("RDLineObject"),
    archived<RDBoxObject>("RDBoxObject"),
    archived<RDFieldObject>("RDFieldObject"),
    archived<RDFieldObjectInCrossTab>("RDFieldObjectInCrossTab"),
    archived<RDTextObject>("RDTextObject"),
    archived<RDTextObjectInCrossTab>("RDTextObjectInCrossTab"),
    archived<RDBlobFieldObject>("RDBlobFieldObject"),
    archived<RDOleObject>("RDOleObject"),
    archived<RDOleItem>("RDOleItem"),
    archived<RDPromptingVarLinkItem>("RDPromptingVarLinkItem"),
    archived<RDSubreportPromptingVarLinkObject>("RDSubreportPromptingVarLinkObject"),
    archived<RDSubreportObject>("RDSubreportObject"),
};

// Looks among the plain kinds first, then among the grids and analysis objects. An unknown tag is
// an error and leaves the object empty.
ErrorCode makeForTag(uint16_t tag, std::unique_ptr<RDReportObject>& object) {
  for (const ObjectKind* kind : kSectionKinds)
    if (kind->recordTag == tag) {
      object = kind->make();
      return 0;
    }
  if (std::ranges::count(kGridAndAnalysisTags, tag)) return createGridOrAnalysisObject(tag, object);
  return QMSetError(error::notSupported);
}

// A file may hold a negative width or height. It counts as the positive one.
int32_t magnitude(int32_t length) {
  // The positive counterpart of INT32_MIN does not fit into 32 bits, and std::abs would be
  // undefined for it, so the largest value stands in. A width of -300 becomes 300.
  return length == INT32_MIN ? INT32_MAX : std::abs(length);
}

// A format that the archive does not hold leaves the default in place.
template <class Format>
ErrorCode readArchivedFormat(QMArchive& archive, SharedFormat<Format>& format) {
  std::unique_ptr<Format> read;
  if (auto e = archive.ReadObject(read)) return e;
  if (read) format = SharedFormat<Format>(std::move(read));
  return 0;
}

}  // namespace

// Registers the classes above and then those of groups, texts, grids, charts and maps. It has to
// run before an archive is read that names one of them.
void registerObjectClasses() {
  registerArchivedClasses(kArchivedClasses);
  registerGroupClasses();
  registerTextClasses();
  registerGridClasses();
  registerChartClasses();
  registerMapClasses();
}

// ---- Records

ErrorCode RDReportObject::SaveTSLV(QMTSLVStream& stream) {
  // The record of the kind holds only the fields. It is closed before the parts, which follow it
  // as records of their own up to the end mark. LoadRecords expects exactly this order.
  if (auto e = stream.BeginRecord(kind().recordTag, kRecordVersion, kind().lengthSize)) return e;
  if (auto e = SaveFields(stream)) return e;
  if (auto e = stream.EndRecord()) return e;
  if (auto e = SaveParts(stream)) return e;
  return writeEndMark(stream, kind().endTag);
}

// Writes the common record, whose order LoadFromStream repeats: width, height, insets, name, XML
// tag.
ErrorCode RDReportObject::SaveFields(QMTSLVStream& stream) {
  const RDXmlTag none;
  if (auto e = stream.BeginRecord(kCommonTag, kRecordVersion, 1)) return e;
  if (auto e = stream.WriteLong(designSize().cx)) return e;
  if (auto e = stream.WriteLong(designSize().cy)) return e;
  if (auto e = stream.WriteCompactRect(limitedInsets(contentInsets))) return e;
  if (auto e = RDNamedObjectWithProxy::SaveTSLV(stream)) return e;
  // An object without an XML tag stores an empty one, so the record has the same layout for all
  // objects.
  if (auto e = (xmlTag_ ? *xmlTag_ : none).SaveToStream(stream)) return e;
  return stream.EndRecord();
}

ErrorCode RDReportObject::SaveParts(QMTSLVStream& stream) {
  // Without a container the object cannot be stored. SaveTSLV has already closed the kind's record
  // by then, so the stream is left with part of an object.
  if (!container_) return QMSetError(error::notSupported);
  if (auto e = container_->SaveTSLV(stream)) return e;
  SetToolTipText({});  // Not stored: GetToolTipText builds the text anew from what the object shows.
  if (auto e = format_->WriteTSLV(stream)) return e;
  return border_->WriteTSLV(stream);
}

// Reads the header to learn the kind, makes an empty object of it and lets that read the rest. The
// result is set only when everything was read; after an error it is null and the half-filled
// object is gone.
ErrorCode RDReportObject::CreateFromStream(QMTSLVStream& stream, RDSection* section,
                                           std::unique_ptr<RDReportObject>& result) {
  result = nullptr;
  return guarded([&]() -> ErrorCode {
    uint16_t tag, version;
    uint32_t length;
    if (auto e = stream.ReadRecordHeader(tag, version, length)) return e;
    std::unique_ptr<RDReportObject> object;
    if (auto e = makeForTag(tag, object)) return e;
    if (auto e = object->LoadRecords(stream, section)) return e;
    result = std::move(object);
    return 0;
  });
}

// Expects the stream to be inside the kind's record, since CreateFromStream has read its header.
// EndReadRecord closes that record before the parts are read.
ErrorCode RDReportObject::LoadRecords(QMTSLVStream& stream, RDSection* section) {
  if (auto e = LoadFromStream(stream)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  if (auto e = LoadParts(stream, section)) return e;
  return readEndMark(stream, kind().endTag);
}

ErrorCode RDReportObject::LoadFromStream(QMTSLVStream& stream) {
  if (auto e = enterRecord(stream, kCommonTag)) return e;
  Size size;
  if (auto e = stream.ReadLong(size.cx)) return e;
  if (auto e = stream.ReadLong(size.cy)) return e;
  // The numbers go through a local, so the object's size changes only when both were read and made
  // positive.
  size_.design() = {magnitude(size.cx), magnitude(size.cy)};
  if (auto e = stream.ReadCompactRect(contentInsets)) return e;
  if (auto e = LoadTSLV(stream)) return e;
  // The XML tag is optional: a record may end after the name. An empty tag is read but not taken
  // over.
  if (stream.BytesLeftInRecord()) {
    RDXmlTag tag;
    if (auto e = tag.LoadTags(stream)) return e;
    if (tag != RDXmlTag()) *GetXmlTag() = std::move(tag);
  }
  return stream.EndReadRecord();
}

ErrorCode RDReportObject::LoadParts(QMTSLVStream& stream, RDSection* section) {
  if (auto e = RDContainerRef::Load(stream, container_)) return e;
  // The stored container does not bring its section along, so the caller's is set here.
  container_->SetSection(section);
  // Objects that are stored alike end up sharing one format and one border. Those with formulas
  // are not remembered for sharing, so each object reads its own.
  if (auto e = readSharedFormat(stream, format_)) return e;
  return readSharedFormat(stream, border_);
}

// ---- Archives

ErrorCode RDReportObject::StoreToArchive(QMArchive& archive) {
  if (auto e = WriteClassOf(archive, *this)) return e;
  if (auto e = archive.WriteSize(designSize())) return e;
  if (auto e = archive.WriteRect(limitedInsets(contentInsets))) return e;
  if (auto e = format_->WriteArchive(archive)) return e;
  if (auto e = border_->WriteArchive(archive)) return e;
  if (auto e = WriteName(archive)) return e;
  return GetXmlTag()->WriteTags(archive);
}

// The archive has no container, so one is made for the section that the caller gives. Without a
// report the call fails, as format and border need it to read their formulas.
ErrorCode RDReportObject::LoadFromArchive(QMArchive& archive, const DataObject*, RDSection* section) {
  container_ = std::make_unique<RDSectionContainerRef>(section);
  RDReportDefinition* report = GetReportDefinition();
  if (!report) return QMSetError(error::notSupported);
  if (auto e = archive.ReadSize(size_.design())) return e;
  if (auto e = archive.ReadRect(contentInsets)) return e;
  {
    // The formulas of a field object cannot compile before it knows its field.
    std::optional<RDReportDefinition::BusyScope> busy;
    // The scope lasts for the format and border only and ends before the name is read. Objects
    // other than fields go without it.
    if (IsFieldObject()) busy.emplace(*report);
    if (auto e = designFormat().ReadArchive(archive, *report)) return e;
    if (auto e = designBorder().ReadArchive(archive, *report)) return e;
  }
  if (auto e = ReadName(archive)) return e;
  return GetXmlTag()->ReadTags(archive);
}

// Needs an object that already has its section and report, as after LoadFromArchive, because the
// report is used without a test. A description that yields no field is an error, though the
// reference has been set to null by then.
ErrorCode RDReportObject::readDescribedField(QMArchive& archive, FieldReference& shown) {
  RDFieldDefinition* field = nullptr;
  if (auto e = GetReportDefinition()->GetFieldManager().ReadEmbeddedField(archive, field, GetSection()))
    return e;
  shown.Set(field);
  return field ? 0 : QMSetError(error::notSupported);
}

// Reads the form of older reports and refuses to write it. Each step must come in this order,
// since the archive has nothing to search by.
ErrorCode RDReportObject::SerializeEx(QMArchive& archive) {
  if (archive.IsStoring()) return QMSetError(error::notSupported);
  if (auto e = RDNamedObjectWithProxy::SerializeEx(archive)) return e;
  if (auto e = beginOlderForm(archive)) return e;
  std::unique_ptr<RDContainerRef> container;
  if (auto e = archive.ReadObject(container)) return e;
  // An archive may hold a null object, but a report object cannot do without its container.
  if (!container) return QMSetError(error::notSupported);
  container_ = std::move(container);

  int32_t count, unused;
  if (auto e = archive.ReadLong(count)) return e;
  // A count of zero or less reads no connections.
  for (; count > 0; --count) {
    RDGuidelineConnection* connection = nullptr;
    if (auto e = archive.ReadBorrowedObject(connection)) return e;
    // A connection belongs to one object. If it has one already, the archive names it twice, and
    // taking it again would leave it in two lists.
    if (!connection || connection->object) return QMSetError(error::notSupported);
    // The pointer is only borrowed: the archive keeps the connection until a guideline takes it
    // over.
    connection->object = this;
    AddConnection(*connection);
  }
  // This number is read only to get past it to the size.
  if (auto e = archive.ReadLong(unused)) return e;
  if (auto e = archive.ReadSize(size_.design())) return e;
  if (auto e = archive.ReadRect(contentInsets)) return e;
  if (auto e = readArchivedFormat(archive, format_)) return e;
  return readArchivedFormat(archive, border_);
}

}  // namespace vr
