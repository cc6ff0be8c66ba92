/*
 * Keeps report objects lined up on guidelines, works out how far apart the guidelines must stand,
 * and stores them. The space a guideline needs comes from the objects connected to it, or from the
 * default font if they give none. EnsureSpacing compares that need with the present distance and
 * leaves the shifting to MoveTo, which takes along what lies below in the section. Distances run
 * from the previous guideline, while position_ is absolute, so a guideline needs its owner to be
 * set before it can measure or move. Connections are entered both here and in their objects.
 * Records, undo archives and older reports each have their own form.
 */
#include "report/objects/guideline.h"

#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "report/bands/design_limits.h"
#include "report/bands/layout_edits.h"
#include "report/bands/placed_objects.h"
#include "report/bands/rulers.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/formats/border.h"
#include "report/objects/object_records.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

constexpr uint16_t kGuidelineTag = 268, kHorizontalTag = 269,
                   kVerticalTag = 271;        // each end mark follows its tag
constexpr int32_t kSpacingWithoutFont = 220;  // twips

// This is the distance from the top edge, borders included, down to the baseline. With y at 100,
// the full rectangle starting at 90 and the baseline at 200, it is 100 - 90 + 200 = 210.
int32_t roomAbove(const RDReportObject& object) {
  return object.GetPosition().y - object.GetFullRect().top + object.GetBaselineOrHeight();
}

// What hangs below the baseline, plus the border at the bottom: a height of 300, a baseline at 200
// and an inset of 15 give 115.
int32_t roomBelow(const RDReportObject& object) {
  return object.GetHeight() - object.GetBaselineOrHeight() + RDGuideline::GetBottomBorderInset(object);
}

int32_t largest(const std::vector<RDReportObject*>& objects, int32_t (*room)(const RDReportObject&)) {
  // Starting from 0 means that no objects, or none that needs room, give 0. GetSpaceAbove and
  // GetSpaceBelow take this as a sign to use the font instead.
  int32_t most = 0;
  for (RDReportObject* object : objects) most = std::max(most, room(*object));
  return most;
}

bool hangsByBaseline(const RDReportObject& object) {
  return (object.IsFieldObject() || object.IsTextObject()) && !object.IsFieldObjectInCrossTab() &&
         !object.IsTextObjectInCrossTab();
}

}  // namespace

RDGuideline::~RDGuideline() = default;

RDReportDefinition* RDGuideline::GetReportDefinition() const {
  return owner_ ? owner_->GetReportDefinition() : nullptr;
}

RDSection* RDGuideline::GetSection() const {
  return owner_ ? owner_->GetSection() : nullptr;
}

std::vector<RDReportObject*> RDGuideline::GetObjects() const {
  std::vector<RDReportObject*> objects;
  // Connections without an object are skipped. An object connected twice is listed twice, which
  // does not matter for finding the largest space.
  for (auto& connection : connections_)
    if (connection->object) objects.push_back(connection->object);
  return objects;
}

void RDGuideline::AddConnection(std::unique_ptr<RDGuidelineConnection> added) {
  InsertConnection(std::move(added), connections_.GetSize());
}

void RDGuideline::InsertConnection(std::unique_ptr<RDGuidelineConnection> added, int32_t index) {
  // The reference is taken first because `added` is empty once the array has taken the connection
  // over.
  RDGuidelineConnection& connection = *added;
  connections_.InsertAt(At{index}, std::move(added));
  connection.guideline = this;
  // The object must know the connection as well. The test keeps it from being entered a second
  // time when the object already lists it.
  if (connection.object && !connection.object->GetConnections().Contains(&connection))
    connection.object->AddConnection(connection);
}

void RDGuideline::RemoveConnection(RDGuidelineConnection& connection) {
  connections_.Delete(&connection);
}

// ---- Spacing

RDGuideline* RDGuideline::GetPrevious() const {
  return owner_ ? owner_->GetPreviousGuideline(position_) : nullptr;
}

RDGuideline* RDGuideline::GetNext() const {
  return owner_ ? owner_->GetNextGuideline(position_) : nullptr;
}

int32_t RDGuideline::GetOffsetFrom() const {
  if (!owner_) return 0;
  RDGuideline* previous = GetPrevious();
  // The first guideline measures from 0. One at 500 after one at 300 has an offset of 200.
  return position_ - (previous ? previous->position_ : 0);
}

int32_t RDGuideline::AddOffset() const {
  RDGuideline* previous = GetPrevious();
  // Despite its name this changes nothing: it returns the offset the guideline should have. With
  // 210 above its own line and 115 below the previous one, that is 325.
  return GetSpaceAbove() + (previous ? previous->GetSpaceBelow() : 0);
}

const FontMetrics* RDGuideline::defaultFont() const {
  RDReportDefinition* report = GetReportDefinition();
  FontManager* fonts = report ? report->GetFontManager() : nullptr;
  // This is the font that new fields get, so an empty guideline reserves the room of a field yet
  // to be placed. A missing report, font manager or font gives null, and the callers fall back on
  // fixed values.
  LogicalFont* font = fonts ? GetNewObjectFont(*fonts, NewObjectFontSlot::Field) : nullptr;
  return font ? &font->GetMetrics() : nullptr;
}

int32_t RDGuideline::GetSpaceAbove() const {
  if (int32_t room = largest(GetObjects(), roomAbove)) return room;
  const FontMetrics* font = defaultFont();
  return font ? font->ascent : kSpacingWithoutFont;
}

int32_t RDGuideline::GetSpaceBelow() const {
  if (int32_t room = largest(GetObjects(), roomBelow)) return room;
  const FontMetrics* font = defaultFont();
  // Without a font this is 0, since GetSpaceAbove then already gives the whole spacing for a line.
  return font ? font->descent : 0;
}

int32_t RDGuideline::GetMinimumSpacing() const {
  const FontMetrics* font = defaultFont();
  return font ? font->ascent + font->descent : kSpacingWithoutFont;
}

int32_t RDGuideline::GetBottomBorderInset(const RDReportObject& object) {
  return object.GetFullRect().bottom - object.GetContentRect().bottom;
}

bool RDGuideline::EnsureSpacing(int32_t above, int32_t below, const RDReportObject* object,
                                int32_t baseline) {
  // kNoPosition asks for the space to be worked out. `below` belongs to the previous guideline,
  // not to this one, as the two spaces share the gap between them.
  if (above == kNoPosition) above = GetSpaceAbove();
  if (below == kNoPosition) below = GetPrevious() ? GetPrevious()->GetSpaceBelow() : 0;
  const int32_t offset = GetOffsetFrom(), need = above + below;
  // A guideline that stands too far away comes nearer, too. Without any space it keeps its distance, and at
  // least that of a line of text. A file may hold negative spaces, which move nothing.
  const int32_t wanted = need > 0 ? need : need == 0 ? std::max(offset, GetMinimumSpacing()) : offset;
  if (wanted == offset) return false;
  MoveTo(wanted, object, baseline);
  return true;
}

bool RDGuideline::MoveTo(int32_t offset, const RDReportObject* object, int32_t baseline) {
  // The offset counts from the previous guideline, not from the top of the section. Going from 200
  // to 325 shifts everything concerned by 125.
  const int32_t delta = offset - GetOffsetFrom();
  RDSection* section = GetSection();
  if (!delta || !section) return false;
  // What lies below `from` moves: the guideline itself and what hangs on it too.
  const int32_t height = section->GetHeight(), from = position_ - 1;
  // Where objects are placed freely, only those that hang on guidelines follow them. Texts count by their
  // baselines.
  section->MoveObjectsBelow(from, delta, true, section->GetSectionOptions()->freeFormPlacement, object,
                            baseline);
  const bool moved = section->MoveGuidelinesBelow(from, delta);
  // The section grows by itself for what moves down, but gets lower only here.
  if (RDReportDefinition* report = GetReportDefinition(); report && delta < 0)
    SetSectionHeight(*report, *section, height + delta);
  return moved;
}

int32_t RDHorizontalGuideline::GetSpaceAbove() const {
  // A fixed space of 0 means that none is set. Any other value replaces the computed one, even if
  // the objects need more.
  return fixedSpaceAbove ? fixedSpaceAbove : RDGuideline::GetSpaceAbove();
}

int32_t RDHorizontalGuideline::GetSpaceBelow() const {
  return fixedSpaceBelow ? fixedSpaceBelow : RDGuideline::GetSpaceBelow();
}

bool RDHorizontalGuideline::AlignObject(RDReportObject& object, bool makeRoom) {
  if (!hangsByBaseline(object)) return false;
  // Room is made before the object is placed, because MoveTo may change the position used in the
  // next line. The guideline is moved only if it stands too near, never to close a gap.
  if (makeRoom && GetOffsetFrom() < roomAbove(object)) MoveTo(roomAbove(object));
  // The baseline ends up on the guideline: with the guideline at 500 and a baseline at 200, the
  // top goes to 300.
  object.SetTop(GetPosition() - object.GetBaselineOrHeight());
  return object.AttachToGuidelines(*this);
}

ErrorCode RDHorizontalGuideline::AlignBaselineObjects() {
  RDReportDefinition* report = GetReportDefinition();
  RDSection* section = GetSection();
  if (!report || !section) return 0;
  std::vector<RDReportObject*> objects;
  // Starting from the guideline's own position means that it can go down to the lowest baseline
  // but never up. At 500 with baselines at 480 and 530, it goes to 530.
  int32_t lowest = GetPosition();
  for (auto& connection : GetConnections()) {
    RDReportObject* object = connection->object;
    if (!object || connection->verticalEdge != VerticalEdge::Baseline || !hangsByBaseline(*object)) continue;
    objects.push_back(object);
    lowest = std::max(lowest, object->GetPosition().y + object->GetBaselineOrHeight());
  }
  // MoveTo wants a distance from the previous guideline, so the shift is added to the present
  // offset: 200 + 530 - 500 = 230.
  MoveTo(GetOffsetFrom() + lowest - GetPosition());

  ErrorCode result;
  for (RDReportObject* object : objects) {
    // The distance is taken from where the object stands now, since MoveTo may have shifted it
    // together with the guideline. It can therefore be negative.
    const int32_t down = GetPosition() - object->GetBaselineOrHeight() - object->GetPosition().y;
    if (!down) continue;
    // The section has to reach down to the object's full rectangle, borders included, before the
    // object moves there.
    section->GrowTo(object->GetFullRect().bottom + down);
    result = MoveObject(*report, *object, object->GetContentRect().moved({0, down}));
    object->OnMoved();
  }
  return result;
}

// ---- Records

ErrorCode RDGuideline::SaveTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, true);
  int64_t count = connections_.GetSize();
  if (auto e = stream.BeginRecord(kGuidelineTag, kRecordVersion, 1)) return e;
  if (auto e = stream.WriteLong(limitedLength(position_))) return e;
  // Only the number of connections goes into this record. The connections themselves follow later,
  // from saveRecords.
  if (auto e = sink.Count(As::Word, count)) return e;
  return stream.EndRecord();
}

ErrorCode RDGuideline::saveRecords(QMTSLVStream& stream, uint16_t tag,
                                   std::initializer_list<int32_t> numbers) {
  if (auto e = stream.BeginRecord(tag, kRecordVersion, 1)) return e;
  // The shared record lies inside the one of the kind of guideline, ahead of that kind's own
  // numbers. loadRecords has to open and close the two in the same order.
  if (auto e = RDGuideline::SaveTSLV(stream)) return e;
  for (int32_t number : numbers)
    if (auto e = stream.WriteLong(number)) return e;
  if (auto e = stream.EndRecord()) return e;
  for (auto& connection : connections_)
    if (auto e = connection->SaveTSLV(stream)) return e;
  // The end mark is the tag plus 1, so 270 closes a horizontal guideline and 272 a vertical one.
  return writeEndMark(stream, tag + 1);
}

ErrorCode RDGuideline::loadRecords(QMTSLVStream& stream, uint16_t tag,
                                   std::initializer_list<int32_t*> numbers) {
  uint16_t count;
  if (auto e = enterRecord(stream, tag)) return e;
  if (auto e = enterRecord(stream, kGuidelineTag)) return e;
  if (auto e = stream.ReadLong(position_)) return e;
  if (auto e = stream.ReadWord(count)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  for (int32_t* number : numbers)
    if (auto e = stream.ReadLong(*number)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  // The count comes from the inner record, while the connections stand behind the outer one, so
  // both must be closed before this loop.
  while (count--)
    if (auto e = RDGuidelineConnection::Load(stream, *this)) return e;
  return readEndMark(stream, tag + 1);
}

ErrorCode RDHorizontalGuideline::SaveTSLV(QMTSLVStream& stream) {
  return saveRecords(stream, kHorizontalTag, {fixedSpaceAbove, fixedSpaceBelow});
}

ErrorCode RDHorizontalGuideline::LoadFromStream(QMTSLVStream& stream) {
  return loadRecords(stream, kHorizontalTag, {&fixedSpaceAbove, &fixedSpaceBelow});
}

ErrorCode RDVerticalGuideline::SaveTSLV(QMTSLVStream& stream) {
  return saveRecords(stream, kVerticalTag, {});
}

ErrorCode RDVerticalGuideline::LoadFromStream(QMTSLVStream& stream) {
  return loadRecords(stream, kVerticalTag, {});
}

// ---- For undo: position, count, and of each connection [section,] place, edges and two values

ErrorCode RDGuideline::WriteToArchive(QMArchive& archive) {
  RDReportDefinition* report = GetReportDefinition();
  FieldSink sink(archive);
  // Connections without an object are counted and written too, with a location that was never
  // filled in.
  int64_t count = connections_.GetSize();
  if (auto e = archive.WriteLong(limitedLength(position_))) return e;
  if (auto e = sink.Count(As::Word, count)) return e;
  for (auto& connection : connections_) {
    ObjectLocation location;
    // Objects are stored by their place, not by reference: within the section if the guideline has
    // one, otherwise within the whole report.
    if (connection->object && GetSection())
      GetSection()->FindElement(*connection->object, location);
    else if (connection->object && report)
      location = GetObjectLocation(*report, *connection->object);
    // A vertical guideline also stores the section of each object. ReadFromArchive makes the same
    // test, or the words would be read out of step.
    if (IsVertical())
      if (auto e = archive.WriteWord(location.section)) return e;
    if (auto e = archive.WriteWord(location.place)) return e;
    if (auto e = connection->TransferEdges(archive)) return e;
    if (auto e = archive.WriteLong(connection->firstValue)) return e;
    if (auto e = archive.WriteLong(connection->secondValue)) return e;
  }
  return 0;
}

ErrorCode RDGuideline::ReadFromArchive(QMArchive& archive) {
  uint16_t count;
  if (auto e = archive.ReadLong(position_)) return e;
  if (auto e = archive.ReadWord(count)) return e;
  while (count--) {
    ObjectLocation location;
    auto connection = std::make_unique<RDGuidelineConnection>();
    if (IsVertical())
      if (auto e = archive.ReadWord(location.section)) return e;
    if (auto e = archive.ReadWord(location.place)) return e;
    if (auto e = connection->TransferEdges(archive)) return e;
    if (auto e = archive.ReadLong(connection->firstValue)) return e;
    if (auto e = archive.ReadLong(connection->secondValue)) return e;
    // The owner must be set and the objects must be back in their places before this is called, as
    // they are looked up by location. Without an owner no object is found and no connection is
    // kept.
    if (RDSection* section = GetSection())
      connection->object = section->GetElement(location);
    else if (RDReportDefinition* report = GetReportDefinition())
      connection->object = GetObjectAtLocation(*report, location);
    // A connection whose object is not found is dropped, but only after all its values are read,
    // so that the next one starts at the right point.
    if (connection->object) AddConnection(std::move(connection));
  }
  return 0;
}

ErrorCode RDHorizontalGuideline::WriteToArchive(QMArchive& archive) {
  if (auto e = RDGuideline::WriteToArchive(archive)) return e;
  if (auto e = archive.WriteLong(fixedSpaceAbove)) return e;
  return archive.WriteLong(fixedSpaceBelow);
}

ErrorCode RDHorizontalGuideline::ReadFromArchive(QMArchive& archive) {
  // The two fixed spaces stand behind the connections, so the shared part must be read to its end
  // first.
  if (auto e = RDGuideline::ReadFromArchive(archive)) return e;
  return readSpaces(archive);
}

ErrorCode RDHorizontalGuideline::readSpaces(QMArchive& archive) {
  if (auto e = archive.ReadLong(fixedSpaceAbove)) return e;
  return archive.ReadLong(fixedSpaceBelow);
}

// ---- Older reports. The ruler that lists a guideline sets itself as its owner.

ErrorCode RDGuideline::SerializeEx(QMArchive& archive) {
  if (auto e = beginOlderForm(archive)) return e;
  // The ruler is read to get past it and then ignored, because the owner is set by the ruler that
  // lists the guideline.
  RDRulerDefinition* named = nullptr;
  int32_t count;
  if (auto e = archive.ReadBorrowedObject(named)) return e;
  if (auto e = archive.ReadLong(position_)) return e;
  if (auto e = archive.ReadLong(count)) return e;
  // The count is signed here, so a negative one reads no connections.
  for (; count > 0; --count) {
    std::unique_ptr<RDGuidelineConnection> connection;
    if (auto e = archive.ReadObject(connection)) return e;
    if (connection) AddConnection(std::move(connection));
  }
  return 0;
}

ErrorCode RDHorizontalGuideline::SerializeEx(QMArchive& archive) {
  if (auto e = RDGuideline::SerializeEx(archive)) return e;
  // The shared part and the horizontal part each begin with a form of their own, hence the second
  // call.
  if (auto e = beginOlderForm(archive)) return e;
  return readSpaces(archive);
}

ErrorCode RDVerticalGuideline::SerializeEx(QMArchive& archive) {
  if (auto e = RDGuideline::SerializeEx(archive)) return e;
  // A vertical guideline adds no values, but the beginning of its own part still has to be read.
  return beginOlderForm(archive);
}

}  // namespace vr
