// The stored forms of what ties an object to a guideline.
#include "report/bands/placed_objects.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/objects/guideline.h"
#include "report/objects/object_records.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

constexpr uint16_t kConnectionTag = 273, kGuidelineConnectionTag = 274;

// One set of values serves both directions. SaveTSLV fills it from the live connection, and
// LoadFromStream copies it back only after the whole record was read, so a record that breaks off
// leaves the connection unchanged.
struct StoredConnection : ObjectLocation {
  int32_t firstValue = 0, secondValue = 0;
  HorizontalEdge horizontalEdge{};
  VerticalEdge verticalEdge{};
};
ErrorCode transferCell(FieldSink& sink, StoredConnection& stored) {
  for (uint16_t& word : stored.cell)
    if (auto e = TransferValue(sink, word, As::Word)) return e;
  return 0;
}
constexpr Step<StoredConnection> kSteps[] = {
    field<&StoredConnection::section>(As::Word),
    field<&StoredConnection::place>(As::Word),
    field<&StoredConnection::firstValue>(As::Long),
    field<&StoredConnection::secondValue>(As::Long),
    field<&StoredConnection::horizontalEdge>(As::Compact),
    field<&StoredConnection::verticalEdge>(As::Compact),
    call<transferCell>({.group = 1}),  // came later: older reports end before it
};
constexpr RecordForm<StoredConnection> kForm{kConnectionTag, kRecordVersion, 1, kSteps};

constexpr Step<RDConnection> kEdgeSteps[] = {
    field<&RDConnection::horizontalEdge>(As::Compact),
    field<&RDConnection::verticalEdge>(As::Compact),
};
constexpr RecordForm<RDConnection> kEdgeForm{0, kArchiveVersion, 0, kEdgeSteps, kArchiveVersion};

}  // namespace

RDReportDefinition* RDConnection::GetReportDefinition() const {
  return object ? object->GetReportDefinition() : nullptr;
}

ErrorCode RDConnection::SaveTSLV(QMTSLVStream& stream) {
  RDReportDefinition* report = GetReportDefinition();
  // Without an object there is no report either, and a default location is written. LoadFromStream
  // knows this location again as that of a connection without an object.
  StoredConnection stored{report ? GetObjectLocation(*report, *object) : ObjectLocation{}, firstValue,
                          secondValue, horizontalEdge, verticalEdge};
  FieldSink sink(stream, true);
  return Transfer(sink, stored, kForm);
}

// The record holds a location instead of a pointer, so the object must exist before its connection
// is read. A caller that knows the section passes it; with a null section, the report that belongs
// to the stream is searched.
ErrorCode RDConnection::LoadFromStream(QMTSLVStream& stream, RDSection* section) {
  StoredConnection stored;
  FieldSink sink(stream, false);
  if (auto e = Transfer(sink, stored, kForm)) return e;
  firstValue = stored.firstValue;
  secondValue = stored.secondValue;
  horizontalEdge = stored.horizontalEdge;
  verticalEdge = stored.verticalEdge;
  const ObjectLocation nowhere;
  // Section and place alone tell whether an object was stored; the cell does not count. A
  // connection without one loads with no error.
  if (stored.section == nowhere.section && stored.place == nowhere.place) return 0;
  if (section)
    object = section->GetElement(stored);
  else if (RDReportDefinition* report = definitionOf(stream))
    object = GetObjectAtLocation(*report, stored);
  // A location that leads to no object is an error, but the values and edges copied above stay
  // set.
  return object ? 0 : QMSetError(error::notSupported);
}

ErrorCode RDConnection::TransferEdges(QMArchive& archive) {
  FieldSink sink(archive);
  return Transfer(sink, *this, kEdgeForm);
}

// An archive also names the connection's object and guideline. These names are read and ignored, because the
// object and the guideline have lists of their connections, and set themselves in each.
ErrorCode RDConnection::SerializeEx(QMArchive& archive) {
  if (archive.IsStoring()) return QMSetError(error::notSupported);
  uint16_t version;
  if (auto e = archive.ReadVersion({kArchiveVersion, kArchiveVersion + 1}, &version)) return e;
  RDReportObject* named = nullptr;
  // Only the lower of the two accepted versions has the object's name here. With the higher one,
  // this read would take the edges for a name.
  if (version == kArchiveVersion)
    if (auto e = archive.ReadBorrowedObject(named)) return e;
  if (auto e = TransferEdges(archive)) return e;
  if (auto e = archive.ReadLong(firstValue)) return e;
  return archive.ReadLong(secondValue);
}

// The object must not keep a connection that is gone. So `object` has to be null or still alive at
// this point.
RDGuidelineConnection::~RDGuidelineConnection() {
  if (object) object->RemoveConnection(*this);
}

// The direction of the guideline decides which of the two stored edges counts. A horizontal edge
// of 2 at a vertical guideline gives HorizontalCentre; a vertical edge of 2 at a level one gives
// VerticalCentre. Without a guideline, or with a number above 3, there is no edge.
std::optional<GuidelinePositions::Edge> RDGuidelineConnection::GetEdge() const {
  using P = GuidelinePositions;
  static constexpr P::Edge kAcross[] = {P::Left, P::Right, P::HorizontalCentre, P::Fourth};
  static constexpr P::Edge kDown[] = {P::Top, P::Bottom, P::VerticalCentre, P::Baseline};
  if (!guideline) return {};
  // As an unsigned number, -1 becomes 4294967295, so the one comparison below also refuses
  // negative values.
  const auto edge = guideline->IsVertical() ? uint32_t(horizontalEdge) : uint32_t(verticalEdge);
  if (edge >= std::size(kAcross)) return {};
  return (guideline->IsVertical() ? kAcross : kDown)[edge];
}

ErrorCode RDGuidelineConnection::SaveTSLV(QMTSLVStream& stream) {
  if (auto e = stream.BeginRecord(kGuidelineConnectionTag, kRecordVersion, 1)) return e;
  if (auto e = RDConnection::SaveTSLV(stream)) return e;
  return stream.EndRecord();
}

ErrorCode RDGuidelineConnection::Load(QMTSLVStream& stream, RDGuideline& guideline) {
  auto connection = std::make_unique<RDGuidelineConnection>();
  if (auto e = enterRecord(stream, kGuidelineConnectionTag)) return e;
  if (auto e = connection->LoadFromStream(stream, guideline.GetSection())) return e;
  if (auto e = stream.EndReadRecord()) return e;
  // The guideline gets the connection only once its record was read to the end. After an earlier
  // error the connection is deleted here, and the guideline's list stays as it was.
  guideline.AddConnection(std::move(connection));
  return 0;
}

ErrorCode RDGuidelineConnection::SerializeEx(QMArchive& archive) {
  if (auto e = RDConnection::SerializeEx(archive)) return e;
  if (auto e = beginOlderForm(archive)) return e;
  // The name is not used, but it must be read so that the archive stands at whatever follows.
  RDGuideline* named = nullptr;
  return archive.ReadBorrowedObject(named);
}

}  // namespace vr
