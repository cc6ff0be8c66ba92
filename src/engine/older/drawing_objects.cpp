// Lines and boxes. Each end names a section, one of its lines, and how far below that line it is.
//
//   0x1028   28 bytes   line
//   0x1029   60 bytes   box; an older form of 58 has no rounding
#include "engine/older/converter.h"
#include "engine/older/next_record.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/formats/border.h"
#include "report/objects/drawing_object.h"
#include "report/objects/object_format.h"

namespace vr {

struct older::DrawingEnd {
  uint16_t section = 0, line = 0, x = 0;
  int16_t below = 0;
};

namespace {

constexpr int16_t kBottomOfLine = 32767;  // in place of a distance
constexpr int32_t kLeastRoom = 20;        // twips, for a thin line at the bottom of its section

struct StoredDrawing {
  bool suppress = false;
  DrawingPen pen;
  older::DrawingEnd start, end;
  // ---- Boxes
  bool dropShadow = false, filled = false;
  Color fill{};
  uint16_t rounding = 0;
};

class DrawingReader : public ByteReader {
 public:
  using ByteReader::ByteReader;
  uint16_t word() { return number<uint16_t>(); }
  Color colour() { return Color(number<uint32_t>()); }
  void pen(DrawingPen& pen) {
    pen.style = word();
    pen.thickness = number<int16_t>();
    pen.colour = colour();
  }
  void end(older::DrawingEnd& end) {
    end = {.section = word(), .line = word(), .x = word()};
    end.below = number<int16_t>();
  }
};

ErrorCode readLine(QMTLVFile& stream, StoredDrawing& line) {
  constexpr size_t kLength = 28;
  std::string data;
  if (auto e = older::readRecord(stream, older::kLineObject, data)) return e;
  if (data.size() != kLength) return QMSetError(error::invalidTlvRecord);
  DrawingReader in(data);
  line.suppress = in.word();
  in.word();  // unused
  in.pen(line.pen);
  in.end(line.start);
  in.end(line.end);
  return 0;
}

ErrorCode readBox(QMTLVFile& stream, StoredDrawing& box) {
  constexpr size_t kLength = 60, kOlderLength = 58, kUnused = 24;
  std::string data;
  if (auto e = older::readRecord(stream, older::kBoxObject, data)) return e;
  if (data.size() != kLength && data.size() != kOlderLength) return QMSetError(error::invalidTlvRecord);
  DrawingReader in(data);
  box.suppress = in.word();
  box.dropShadow = in.word();
  in.pen(box.pen);
  in.take(kUnused);
  box.filled = in.word();
  box.fill = in.colour();
  if (data.size() == kLength) box.rounding = in.word();
  in.end(box.start);
  in.end(box.end);
  return 0;
}

ErrorCode applySuppress(const StoredDrawing& stored, RDReportObject& object) {
  RDReportObjectFormat format = *object.GetObjectFormat();
  format.edit().shown = !stored.suppress;
  return object.SetObjectFormat(format);
}

// A vertical position that must not lie below the other one, nor above the section.
void limit(int32_t& y, int32_t lowest) {
  y = std::min(y, std::max(lowest, 0));
}

void fitIntoSections(RDDrawingObject& object) {
  RDSection& section = *object.GetSection();
  RDSection& last = object.GetEndSection() ? *object.GetEndSection() : section;
  const bool isHorizontal = object.IsLineObject() && static_cast<RDLineObject&>(object).IsHorizontal();
  const int32_t height = section.GetHeight();
  const int32_t room = std::max(object.GetLineThickness(), kLeastRoom);
  int32_t top = object.GetPosition().y;
  const bool needsRoom = isHorizontal || (object.IsBoxObject() && &last != &section);
  limit(top, needsRoom ? height - room : height);
  object.SetTop(top);
  limit(object.endPoint.y, isHorizontal ? height - room : last.GetHeight());
  object.RecomputeSpan(&section, object.GetPosition());
}

}  // namespace

ErrorCode RDLegacyReportConverter::findEnd(const older::DrawingEnd& stored, RDSection*& section, int32_t& y,
                                           bool& atBottom) const {
  const RDSection* first = findSection(stored.section);
  if (!first) return QMSetError(error::notSupported);
  const std::vector<older::LinePlace>* lines = findLines(*first);
  // What lies behind the last line counts from its bottom.
  if (!lines || stored.line > lines->size() || lines->empty()) return QMSetError(error::invalidTlvRecord);
  const bool isBehind = stored.line == lines->size();
  const older::LinePlace& line = isBehind ? lines->back() : (*lines)[stored.line];
  // Whether it is the last line of its new section: (&line)[1] is the line after it.
  const bool isLast = isBehind || &line == &lines->back() || (&line)[1].section != line.section;
  section = line.section;
  atBottom = isLast && stored.below == kBottomOfLine;
  if (stored.below == kBottomOfLine)
    y = std::min(line.bottom, section->GetHeight());
  else
    y = std::max((isBehind ? line.bottom : line.top) + stored.below, 0);
  return 0;
}

ErrorCode RDLegacyReportConverter::findSpan(const older::DrawingEnd& start, const older::DrawingEnd& end,
                                            DrawingSpan& span) const {
  bool startsAtBottom = false;
  if (auto e = findEnd(start, span.section, span.start.y, startsAtBottom)) return e;
  if (auto e = findEnd(end, span.endSection, span.end.y, span.extendToBottomOfSection)) return e;
  span.start.x = start.x;
  span.end.x = end.x;
  // The older designer had the page footer above the report footer.
  if (report_.GetSectionIndex(span.endSection) < report_.GetSectionIndex(span.section)) {
    std::swap(span.section, span.endSection);
    std::swap(span.start.y, span.end.y);
    span.extendToBottomOfSection = startsAtBottom;
  }
  return 0;
}

// The file has the middle of the pen's stroke. Here a line begins at its upper or left edge, and a box has
// the outer edges.
ErrorCode RDLegacyReportConverter::ReadLines(QMTLVFile& stream, uint16_t count) {
  for (; count > 0; --count) {
    StoredDrawing stored;
    DrawingSpan span;
    if (auto e = readLine(stream, stored)) return e;
    if (auto e = findSpan(stored.start, stored.end, span)) return e;
    const int32_t half = stored.pen.thickness / 2;
    if (span.section == span.endSection && span.start.y == span.end.y)
      span.start.y = span.end.y = std::max(span.start.y - half, 0);
    else
      span.start.x = span.end.x = std::max(span.start.x - half, 0);
    auto line = std::make_unique<RDLineObject>(span, stored.pen);
    if (auto e = applySuppress(stored, *line)) return e;
    span.section->AddObject(std::move(line));
  }
  return 0;
}

ErrorCode RDLegacyReportConverter::ReadBoxes(QMTLVFile& stream, uint16_t count) {
  for (; count > 0; --count) {
    StoredDrawing stored;
    DrawingSpan span;
    if (auto e = readBox(stream, stored)) return e;
    if (auto e = findSpan(stored.start, stored.end, span)) return e;
    const int32_t half = stored.pen.thickness / 2;
    span.start = {std::max(span.start.x - half, 0), std::max(span.start.y - half, 0)};
    span.end = {span.end.x + half, std::max(span.end.y + half, stored.pen.thickness)};
    auto box = std::make_unique<RDBoxObject>(span, stored.pen, stored.filled ? stored.fill : kNoColour);
    RDAdornmentType border = *box->GetAdornment();
    border.edit().dropShadow = stored.dropShadow;
    // One twip cannot be seen, and a rounded box has no shadow.
    if (stored.rounding > 1) border.edit().corner = {stored.rounding, stored.rounding};
    if (auto e = box->SetAdornment(border)) return e;
    if (auto e = applySuppress(stored, *box)) return e;
    span.section->AddObject(std::move(box));
  }
  return 0;
}

void RDLegacyReportConverter::FitDrawingObjects() {
  for (RDSection* section : report_.GetSections())
    for (auto& object : section->GetObjects()) {
      if (object->IsDrawingObject()) {
        fitIntoSections(static_cast<RDDrawingObject&>(*object));
        continue;
      }
      const int32_t room = std::max(section->GetHeight() - object->GetPosition().y, 0);
      if (object->GetHeight() > room) object->SetHeight(room);
    }
}

}  // namespace vr
