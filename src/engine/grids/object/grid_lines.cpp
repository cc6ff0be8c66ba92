// Changes and stores the looks of a grid's lines. A record without a count has 16 kinds, as older reports do.
// In archives the fields of all kinds stand one after another.
#include "engine/grids/object/grid_lines.h"

#include <algorithm>

#include "report/objects/object_records.h"

namespace vr {
namespace {

enum : uint16_t { LinesBegin = 323, LinesEnd = 324, OneLine = 325 };
constexpr uint16_t kOldKindCount = 16;

template <class F>
void forEachKind(F&& f) {
  for (size_t i = 0; i < kGridLineKindCount; ++i) f(GridLineKind(i));
}

}  // namespace

// ---- One kind

struct RDGridLineFormat::Stored {
  // Reading fills width_ directly and bypasses SetWidth, so this last step brings a stored width
  // back into 0 to kWidest: 500 becomes 360, and -20 becomes 0. Saving changes nothing here.
  static ErrorCode limitWidth(FieldSink& sink, RDGridLineFormat& line) {
    if (!sink.IsStoring()) line.width_ = std::clamp(line.width_, 0, kWidest);
    return 0;
  }
  static constexpr Step<RDGridLineFormat> kSteps[] = {
      field<&RDGridLineFormat::width_>(As::Long),
      field<&RDGridLineFormat::style_>(As::Compact),
      field<&RDGridLineFormat::colour>(As::DWord),
      field<&RDGridLineFormat::drawn>(As::Short),
      call<limitWidth>(),
  };
  static constexpr RecordForm<RDGridLineFormat> kForm{OneLine, kRecordVersion, 1, kSteps};
};

void RDGridLineFormat::SetWidth(int32_t width) {
  width_ = std::clamp(width, 0, kWidest);
  if (width_) style_ = vrLSSingleLine;
}

bool RDGridLineFormat::SetStyle(VRLineStyle style) {
  style_ = style;
  if (!width_ || style == vrLSSingleLine) return false;
  width_ = 0;
  return true;
}

ErrorCode RDGridLineFormat::SaveTSLV(QMTSLVStream& stream) const {
  FieldSink sink(stream, true);
  // Transfer serves both directions and takes a line that it may change, so a const line goes in
  // as a copy.
  RDGridLineFormat copy = *this;
  return Transfer(sink, copy, Stored::kForm);
}

ErrorCode RDGridLineFormat::LoadTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  sink.stopTag = LinesEnd;
  return Transfer(sink, *this, Stored::kForm);
}

// ---- The table

RDGridLines::RDGridLines() {
  forEachKind([&](GridLineKind kind) { lines_[size_t(kind)].drawn = !rowOf(kind).totalOnly; });
}

int32_t RDGridLines::GetLineWidth(GridLineKind kind) const {
  const int32_t width = GetStoredWidth(kind);
  if (!width || IsLineDrawn(kind)) return width;  // Whoever draws a grid asks for each of its lines.
  bool drawn = false;
  forEachKind([&](GridLineKind partner) { drawn |= arePartners(kind, partner) && IsLineDrawn(partner); });
  return drawn ? width : 0;
}

void RDGridLines::SetLineWidth(GridLineKind kind, int32_t width) {
  forEachKind([&](GridLineKind partner) {
    // Each partner goes through SetWidth, so all end with the same clamped width, and one above 0
    // also makes them single.
    if (partner == kind || arePartners(kind, partner)) lines_[size_t(partner)].SetWidth(width);
  });
}

void RDGridLines::SetLineStyle(GridLineKind kind, VRLineStyle style) {
  // The style stays with this kind; only the loss of a width spreads. A line of width 20 that
  // becomes other than single drops to 0, and its partners then do too. Setting 0 leaves the new
  // style alone.
  if (lines_[size_t(kind)].SetStyle(style)) SetLineWidth(kind, 0);
}

void RDGridLines::SetLineColour(GridLineKind kind, Color colour) {
  lines_[size_t(kind)].colour = colour;
}

void RDGridLines::SetDrawLine(GridLineKind kind, bool drawn) {
  forEachKind([&](GridLineKind other) {
    if (other == kind || areDrawnTogether(kind, other)) lines_[size_t(other)].drawn = drawn;
  });
}

void RDGridLines::SetLineFormat(GridLineKind kind, const RDGridLineFormat& format) {
  // Partners share the width, so it goes to them first; the copy then replaces the whole line of
  // this kind alone. Unlike SetDrawLine, this passes the drawn switch to no other kind.
  SetLineWidth(kind, format.GetWidth());
  lines_[size_t(kind)] = format;
}

void RDGridLines::Transpose() {
  // Kinds change places, so moving lines within one table would overwrite some before they are
  // read.
  const auto before = lines_;
  forEachKind([&](GridLineKind kind) { lines_[size_t(transposed(kind))] = before[size_t(kind)]; });
}

// ---- Stored forms

ErrorCode RDGridLines::SaveTSLV(QMTSLVStream& stream) const {
  if (auto e = stream.BeginRecord(LinesBegin, kRecordVersion, 1)) return e;
  if (auto e = stream.WriteWord(kGridLineKindCount)) return e;
  if (auto e = stream.EndRecord()) return e;
  for (const RDGridLineFormat& line : lines_)
    if (auto e = line.SaveTSLV(stream)) return e;
  return writeEndMark(stream, LinesEnd);
}

ErrorCode RDGridLines::LoadTSLV(QMTSLVStream& stream, uint16_t stopTag) {
  auto enter = [&](uint16_t tag) {
    uint16_t version = kRecordVersion;
    uint32_t length;
    return stream.FindRecord(tag, version, stopTag, length);
  };
  uint16_t count = kOldKindCount;
  if (auto e = enter(LinesBegin)) return e;
  if (stream.BytesLeftInRecord())
    if (auto e = stream.ReadWord(count)) return e;
  if (auto e = stream.EndReadRecord()) return e;

  for (size_t i = 0; i < count; ++i) {
    RDGridLineFormat line;
    if (auto e = line.LoadTSLV(stream)) return e;
    // Lines beyond the kinds known here are read and dropped, so that the stream still comes to
    // the end mark.
    if (i < kGridLineKindCount) lines_[i] = line;
  }
  // The kinds that older reports lack are as wide as those that they limit to the grand total.
  forEachKind([&](GridLineKind kind) {
    // With a count of 16 this passes over kinds 0 to 15, which were read. A later kind for the
    // grand total only takes the stored width of the kind at the same band and place, and
    // SetLineWidth hands it on to its partners.
    if (size_t(kind) < count || !rowOf(kind).totalOnly) return;
    const GridLineKind limited = *findGridLineKind(rowOf(kind).band, rowOf(kind).place);
    SetLineWidth(kind, GetStoredWidth(limited));
  });

  if (auto e = enter(LinesEnd)) return e;
  return stream.EndReadRecord();
}

ErrorCode RDGridLines::StoreToArchive(QMArchive& archive) const {
  FieldSink sink(archive);
  // No count goes into the archive, so LoadFromArchive must walk the same kinds and steps in the
  // same order.
  for (RDGridLineFormat line : lines_)
    if (auto e = TransferFields(sink, line, RDGridLineFormat::Stored::kSteps)) return e;
  return 0;
}

ErrorCode RDGridLines::LoadFromArchive(QMArchive& archive) {
  FieldSink sink(archive);
  // Reads straight into the table: after a failure the lines before it already have their new
  // looks.
  for (RDGridLineFormat& line : lines_)
    if (auto e = TransferFields(sink, line, RDGridLineFormat::Stored::kSteps)) return e;
  return 0;
}

}  // namespace vr
