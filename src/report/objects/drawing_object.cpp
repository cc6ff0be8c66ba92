//   170 { 169 { 158, end section, end point, extends } horizontal }   parts   171      a line
//   172 { 169 { ... } closes at a page break }                        parts   173      a box
#include "report/objects/drawing_object.h"

#include "framework/options/options_store.h"
#include "model/library.h"
#include "report/bands/design_limits.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/formats/border.h"
#include "report/objects/object_records.h"
#include "text_ids.h"

namespace vr {
namespace {

// Lines and boxes share this inner record. Their outer tags, 170 and 172, tell them apart.
constexpr uint16_t kDrawingTag = 169;

// Records and the clipboard store the end alike.
struct StoredEnd {
  // A negative number means that no end section is known.
  int16_t section = -1;
  Point point;
  bool extends = false;
};
constexpr Step<StoredEnd> kEndSteps[] = {
    field<&StoredEnd::section>(As::Compact),
    field<&StoredEnd::point>(As::Long),
    field<&StoredEnd::extends>(As::Compact),
};
ErrorCode transferEnd(FieldSink& sink, StoredEnd& end) {
  return TransferFields<StoredEnd>(sink, end, kEndSteps);
}

// Where the section of its end was deleted, a drawing ends within its own, as on pages.
StoredEnd endOf(const RDDrawingObject& drawing, int16_t section) {
  StoredEnd end{section, limitedPoint(drawing.endPoint), drawing.extendToBottomOfSection};
  // The end is cut to the height of the drawing's own section, but never above its start. In a
  // section 600 high, an end at 900 is stored as 600; if the drawing starts at 700, it is stored
  // as 700.
  if (section < 0 && drawing.GetSection())
    end.point.y = std::max(std::min(end.point.y, drawing.GetSection()->GetHeight()), drawing.GetPosition().y);
  return end;
}

}  // namespace

const ObjectKind kLineObjectKind{
    .kind = 3,
    .kindClass = 7,
    .exportKind = 43,
    .recordTag = 170,
    .endTag = 171,
    .lengthSize = 1,
    .name = textId::lineKind,
    .toolTip = textId::drawingObject,
    .coclass = &typeLineObject,
    .traits = ObjectTrait::Line | ObjectTrait::CanCopy,
    .make = makeObject<RDLineObject>,
};
const ObjectKind kBoxObjectKind{
    .kind = 4,
    .kindClass = 6,
    .exportKind = 44,
    .recordTag = 172,
    .endTag = 173,
    .lengthSize = 1,
    .name = textId::boxKind,
    .toolTip = textId::drawingObject,
    .coclass = &typeBoxObject,
    .traits = ObjectTrait::Box | ObjectTrait::CanCopy,
    .make = makeObject<RDBoxObject>,
};

RDDrawingObject::RDDrawingObject() = default;

RDDrawingObject::RDDrawingObject(const DrawingSpan& span, const DrawingPen& pen)
    : RDReportObject(span.section),
      endPoint(limitedPoint(span.end)),
      extendToBottomOfSection(span.extendToBottomOfSection) {
  SetEndSection(span.endSection);
  SetPosition(span.start);
  // The height stays 0 here, because it depends on the sections between start and end.
  // RecomputeSpan works it out.
  SetSize({endPoint.x - limitedLength(span.start.x), 0});
  BorderValues& border = designBorder().edit();
  border.keepsGap = false;
  border.lineWidth = pen.thickness;
  border.borderColour = pen.colour;
}

// Takes the drawing out of the list of its end section, which would otherwise keep a pointer to a
// deleted object.
RDDrawingObject::~RDDrawingObject() {
  SetEndSection(nullptr);
}

void RDDrawingObject::SetEndSection(RDSection* section) {
  // The stored number is dropped even if the section stays the same. From here on the pointer
  // counts, and currentEndSectionIndex works out the number from it.
  endSectionIndex_ = -1;
  if (section == endSection_) return;
  if (RDSection* before = std::exchange(endSection_, section)) before->RemoveSpanningObject(*this);
  if (section) section->AddSpanningObject(*this);
}

int32_t RDDrawingObject::GetLineThickness() const {
  return (*GetAdornment())->lineWidth;
}

// Each end counts from the corner of its own section, so the heights of the start section and of
// those between are added, but not that of the end section. A start at 200 in a section 1000 high,
// a section of 500 between and an end at 300 give 300 - 200 + 1000 + 500 = 1600. Hidden sections
// add nothing unless the option shows them in the editor.
void RDDrawingObject::RecomputeSpan(RDSection* start, Point from) {
  int32_t height = endPoint.y - from.y;
  if (RDReportDefinition* report = start ? start->GetReportDefinition() : nullptr) {
    const bool hiddenOnesShow = GetNewReportOptions().ShowHiddenSectionInEditWin;
    const int32_t end = report->GetSectionIndex(endSection_);
    // A start section that the report does not know has a negative index, and then no height is
    // added.
    for (int32_t i = report->GetSectionIndex(start); i >= 0 && i < end; ++i) {
      const RDSection& section = *report->GetSections()[i];
      if (hiddenOnesShow || section.IsVisible()) height += section.GetHeight();
    }
  }
  SetSize({endPoint.x - from.x, height});
}

// The order matters: normalise and keepWithinSections both use the end section, which after a load
// from records is still only a number until resolveEndSection has looked it up.
ErrorCode RDDrawingObject::UpdateAfterChange() {
  resolveEndSection();
  normalise();
  if (CanResizeVertically()) keepWithinSections();
  return 0;
}

// A stored number may come from another report, where it meant a section that here lies above, or none.
void RDDrawingObject::resolveEndSection() {
  if (endSection_) return;
  RDSection* end = GetSection();
  if (RDReportDefinition* report = GetReportDefinition()) {
    const auto& sections = report->GetSections();
    // The number counts only if it lies below the drawing's own section and within the report. In
    // a report of 6 sections, a drawing in section 2 accepts 3 to 5; any other number, also -1,
    // makes it end in its own section.
    if (endSectionIndex_ > std::max(report->GetSectionIndex(end), 0) &&
        size_t(endSectionIndex_) < sections.size())
      end = sections[endSectionIndex_];
  }
  SetEndSection(end);
}

// Matters only for a drawing that spans sections. If a section has shrunk, the start moves up to
// the bottom edge of its section and the end to that of its own.
void RDDrawingObject::keepWithinSections() {
  RDSection* start = GetSection();
  if (!start || !endSection_ || start == endSection_) return;
  if (GetPosition().y > start->GetHeight()) SetTop(start->GetHeight());
  endPoint.y = std::min(endPoint.y, endSection_->GetHeight());
}

void RDDrawingObject::orderAcross() {
  // The exchange stores the old left side as the end and hands the old end to SetLeft, so no
  // coordinate is lost. A start at 500 with an end at 200 becomes a start at 200 with an end at
  // 500.
  if (endPoint.x < GetPosition().x) SetLeft(std::exchange(endPoint.x, GetPosition().x));
}

void RDDrawingObject::orderDown() {
  // The two heights can be compared only within one section. In different sections, a smaller
  // number at the end may still lie further down.
  if (endSection_ == GetSection() && endPoint.y < GetPosition().y)
    SetTop(std::exchange(endPoint.y, GetPosition().y));
}

// ---- Stored forms

int16_t RDDrawingObject::currentEndSectionIndex() const {
  // While the end section is not looked up, the number that was read is given back, so that saving
  // such a drawing does not lose it.
  RDReportDefinition* report = GetReportDefinition();
  return report && endSection_ ? int16_t(report->GetSectionIndex(endSection_)) : endSectionIndex_;
}

ErrorCode RDDrawingObject::SaveFields(QMTSLVStream& stream) {
  FieldSink sink(stream, true);
  StoredEnd end = endOf(*this, currentEndSectionIndex());
  if (auto e = stream.BeginRecord(kDrawingTag, kRecordVersion, 1)) return e;
  if (auto e = RDReportObject::SaveFields(stream)) return e;
  if (auto e = transferEnd(sink, end)) return e;
  if (auto e = stream.EndRecord()) return e;
  // The flag lies outside the inner record 169 and within that of the line or box, so it must come
  // after EndRecord.
  return stream.WriteBool(ownOption());
}

ErrorCode RDDrawingObject::LoadFromStream(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  StoredEnd end;
  if (auto e = enterRecord(stream, kDrawingTag)) return e;
  if (auto e = RDReportObject::LoadFromStream(stream)) return e;
  if (auto e = transferEnd(sink, end)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  // Only the number of the end section is kept here. UpdateAfterChange must run later to turn it
  // into a section.
  std::tie(endSectionIndex_, endPoint, extendToBottomOfSection) =
      std::tie(end.section, end.point, end.extends);
  return TransferValue(sink, ownOption(), As::Compact);
}

ErrorCode RDDrawingObject::StoreToArchive(QMArchive& archive) {
  FieldSink sink(archive);
  StoredEnd end = endOf(*this, currentEndSectionIndex());
  if (auto e = RDReportObject::StoreToArchive(archive)) return e;
  if (auto e = transferEnd(sink, end)) return e;
  return archive.WriteBool(ownOption());
}

ErrorCode RDDrawingObject::LoadFromArchive(QMArchive& archive, const DataObject* data, RDSection* section) {
  FieldSink sink(archive);
  StoredEnd end;
  if (auto e = RDReportObject::LoadFromArchive(archive, data, section)) return e;
  if (auto e = transferEnd(sink, end)) return e;
  std::tie(endSectionIndex_, endPoint, extendToBottomOfSection) =
      std::tie(end.section, end.point, end.extends);
  // Here the section is looked up at once, after the base class has read its part with the target
  // section. An end section that is already set stays.
  resolveEndSection();
  return TransferValue(sink, ownOption(), As::Compact);
}

ErrorCode RDDrawingObject::SerializeEx(QMArchive& archive) {
  if (auto e = RDReportObject::SerializeEx(archive)) return e;
  if (auto e = beginOlderForm(archive)) return e;
  RDSection* end = nullptr;
  if (auto e = archive.ReadBorrowedObject(end)) return e;
  // Older archives name the end section itself instead of its number. No name means that the
  // drawing ends in its own section.
  SetEndSection(end ? end : GetSection());
  FieldSink sink(archive);
  if (auto e = archive.ReadPoint(endPoint)) return e;
  if (auto e = TransferValue(sink, extendToBottomOfSection, As::Short)) return e;
  if (auto e = beginOlderForm(archive)) return e;
  if (auto e = TransferValue(sink, ownOption(), As::Short)) return e;
  // This must follow the read of the flag, because for a line the flag says whether it is level,
  // and normalise goes by that.
  normalise();
  return 0;
}

ErrorCode RDDrawingObject::WriteBounds(QMTSLVStream& stream) {
  return writeBoundsRecord(stream, [&] { return stream.WriteByte(ownOption()); });
}

// ---- Lines

RDLineObject::RDLineObject() = default;

// A line is level only if both ends have the same height in the same section. Equal heights in two
// sections make it upright, as the numbers count from different corners.
RDLineObject::RDLineObject(const DrawingSpan& span, const DrawingPen& pen)
    : RDDrawingObject(span, pen), horizontal_(span.section == span.endSection && span.start.y == span.end.y) {
  // Needs horizontal_ to be set already, since it decides which side of the border gets the style.
  SetLineStyle(pen.style);
  // So an upright line has its thickness to the right of its position, and a level one above it.
  designBorder().edit().placement = BorderPlacement::OutsideMirrored;
  if (span.section) MakeDefaultName();
}

// A line is drawn as one side of a border: the bottom if it is level, the left if it is upright.
int32_t RDLineObject::GetLineStyle() const {
  const RDAdornmentType& border = *GetAdornment();
  return horizontal_ ? border->bottomLineStyle : border->leftLineStyle;
}

void RDLineObject::SetLineStyle(int32_t style) {
  BorderValues& border = changedBorder().edit();
  (horizontal_ ? border.bottomLineStyle : border.leftLineStyle) = VRLineStyle(style);
}

// The start decides. A level line takes its end height and end section from it, an upright one its
// end across, and then only the other direction can need a swap.
void RDLineObject::normalise() {
  if (horizontal_) {
    endPoint.y = GetPosition().y;
    SetEndSection(GetSection());
    orderAcross();
  } else {
    endPoint.x = GetPosition().x;
    orderDown();
  }
}

// ---- Boxes

RDBoxObject::RDBoxObject() = default;

RDBoxObject::RDBoxObject(const DrawingSpan& span, const DrawingPen& pen, Color fill, bool closeAtPageBreak)
    : RDDrawingObject(span, pen), closeAtPageBreak(closeAtPageBreak) {
  SetLineStyle(pen.style);
  BorderValues& border = designBorder().edit();
  border.placement = BorderPlacement::Inside;
  border.backColour = fill;
  border.fillStyle = FillStyle::Solid;
  if (span.section) MakeDefaultName();
}

int32_t RDBoxObject::GetLineStyle() const {
  // SetLineStyle gives the style to the border as a whole, so the left side can stand for the box.
  return (*GetAdornment())->leftLineStyle;
}

void RDBoxObject::SetLineStyle(int32_t style) {
  changedBorder().edit().SetLineStyles(VRLineStyle(style));
}

void RDBoxObject::normalise() {
  orderAcross();
  orderDown();
}

}  // namespace vr
