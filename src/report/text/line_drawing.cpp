// Shows the lines of a paragraph: on a device, or as the records of a formatted page.
//
//   30  alignment, 0, left and right indent, spacing type, spacing, first-line indent
//   34  position, alignment                       each tab stop
//   32  baseline                                  each line, with its runs:
//         35  font, text, character spacing | 36  font: a tab | 37  font: an element without text there
//   33
//   31
//
// A line break within a field's value ends the paragraph (31) and begins another, whose record 30 has the
// first-line indent in place of the 0, and nothing behind the spacing; a negative indent stands behind it. In
// a paragraph with such an indent, or that is not aligned to the left, each line break does so.
#include "framework/base/text.h"
#include "framework/draw/draw_context.h"
#include "report/objects/report_object.h"
#include "report/text/line_order.h"
#include "report/text/line_runs.h"
#include "report/text/paragraph.h"

namespace vr {
namespace {

// clang-format off
enum PageTag : uint16_t {
  ParagraphTag = 30, ParagraphEndTag, LineTag, LineEndTag, TabStopTag, RunTag, TabTag, EmptyRunTag,
};
// clang-format on

constexpr int32_t kMarkLength = 3;   // pixels
constexpr int32_t kGapOverlap = 30;  // twips: so far underlines of widened gaps reach below the words

uint32_t endOfRange(const RDParagraph& paragraph, LineRange range) {
  return range.limit ? std::min(range.limit, paragraph.GetLineCount()) : paragraph.GetLineCount();
}

class LinePainter {
 public:
  LinePainter(const RDParagraph& paragraph, QMDrawContext& context, const Rect& box,
              const TextDrawing& drawing, const QMRotation* frame)
      : paragraph_(paragraph),
        context_(context),
        dc_(*context.GetDC()),
        box_(box),
        drawing_(drawing),
        frame_(frame),
        shaped_(needsShaping(paragraph)),
        colourBefore_(dc_.SetTextColor({})),
        opaqueBefore_(dc_.SetBkOpaque(false)) {}
  LinePainter(const LinePainter&) = delete;
  ~LinePainter() {
    dc_.SetTextColor(colourBefore_);
    dc_.SetBkOpaque(opaqueBefore_);
  }

  // False: a font cannot be selected.
  bool draw(uint32_t line, int64_t top) {
    const ParagraphFormat& format = paragraph_.GetFormat();
    const RDLineRecord &start = paragraph_.GetLineStart(line), &next = paragraph_.GetLineStart(line + 1);
    // A line that begins or ends within a word keeps to the left.
    const int32_t alignment = start.splitLength ? vrLeftAlign : drawing_.alignment.value_or(format.alignment);
    const int64_t spare = int64_t(box_.right) - box_.left - format.rightIndent - next.rightEdge;
    const int64_t left = box_.left + (alignment == vrRightAlign       ? spare
                                      : alignment == vrHorCenterAlign ? spare / 2
                                                                      : 0);
    x_ = left + format.leftIndent + (start.startsAfterBreak ? format.firstLineIndent : 0);
    baseline_ = top + paragraph_.GetLineAscent(line);

    if (shaped_) return drawShaped(line, left, alignment == vrJustified ? next.spaceExtra : 0);

    uint32_t tab = start.firstTab;
    bool hasFont = true;
    forEachPieceOfLine(paragraph_, line, [&](const TextPiece& piece) {
      if (piece.from == piece.to || !hasFont || !(hasFont = selectLook(piece.element))) return;
      forEachRun(paragraph_.GetElements(), piece, [&](const TextPiece& run, bool beforeTab) {
        if (alignment == vrJustified && next.spaceExtra && tab == next.firstTab)
          drawJustified(run, next.spaceExtra);
        else
          drawRun(run);
        if (beforeTab && tab < next.firstTab) x_ = left + paragraph_.GetLines()->tabs[tab++];
      });
    });
    return hasFont;
  }

 private:
  Color colourOf(const RDParagraphElement& element) const {
    return drawing_.colour.value_or(element.GetFontColour().GetColour());
  }

  bool selectLook(const RDParagraphElement& element) {
    LogicalFont* font = element.GetFontColour().GetFont();
    dc_.SetTextColor(colourOf(element));
    return font && context_.SelectFont(font, frame_ ? frame_->GetAngle() : 0);
  }

  void put(int64_t x, std::string_view text, std::span<const int32_t> advances) {
    context_.PlacedTextOut({{toTwips(x), toTwips(baseline_)}, text, ETO_CLIPPED, TA_BASELINE, &box_, frame_},
                           advances);
  }

  void drawRun(const TextPiece& run) {
    if (run.from == run.to) return;
    advances_.clear();
    const int32_t inset = run.element.HasFixedPitch()
                              ? run.element.ComputePositions(run.from.offset, run.to.offset, advances_)
                              : 0;
    put(x_ + inset, run.text(), advances_);
    const int64_t left = std::exchange(x_, x_ + run.width());
    if (run.element.IsFieldElement()) markField(run.element, left);
  }

  void drawJustified(const TextPiece& run, int32_t extra) {
    const RDParagraphElement& element = run.element;
    forEachSegment(run, [&](const TextPiece& segment) {
      drawRun(segment);
      if (element.GetBoundary(segment.to.boundary).kind == SegmentKind::Space) widenGap(element, extra);
    });
  }

  template <class Visit>
  void forEachSegment(const TextPiece& run, Visit visit) const {
    for (TextPlace at = run.from; at < run.to;) {
      const TextPlace end = std::min(run.to, placeAt(paragraph_.GetElements(), at.element, at.boundary + 1));
      visit(TextPiece{run.element, std::exchange(at, end), end});
    }
  }

  void widenGap(const RDParagraphElement& element, int32_t extra) {
    // A wide blank carries the font's lines through the gap.
    const LogicalFont& font = *element.GetFontColour().GetFont();
    const int32_t bridge = toTwips(int64_t(extra) + 2 * kGapOverlap + element.GetCharacterSpacing());
    if (font.IsUnderline() || font.IsStrikeout()) put(x_ - kGapOverlap, " ", {&bridge, 1});
    x_ += extra;
  }

  // ---- A paragraph that needs shaping. What lies between two tabs is collected and then put in order.

  bool drawShaped(uint32_t line, int64_t left, int32_t gapExtra) {
    const TextDirection direction = directionOfLine(paragraph_, line);
    const uint32_t endOfTabs = paragraph_.GetLineStart(line + 1).firstTab;
    uint32_t tab = paragraph_.GetLineStart(line).firstTab;
    std::vector<TextPiece> segments;
    bool hasFont = true;
    forEachPieceOfLine(paragraph_, line, [&](const TextPiece& piece) {
      forEachRun(paragraph_.GetElements(), piece, [&](const TextPiece& run, bool beforeTab) {
        forEachSegment(run, [&](const TextPiece& segment) { segments.push_back(segment); });
        if (!beforeTab || tab == endOfTabs) return;
        hasFont = hasFont && drawInOrder(std::exchange(segments, {}), direction, 0);
        x_ = left + paragraph_.GetLines()->tabs[tab++];
      });
    });
    // Spaces at the end take no room. In a line from the right they would push the text aside.
    while (!segments.empty() && segments.back().gaps()) segments.pop_back();
    return hasFont && drawInOrder(segments, direction, gapExtra);
  }

  bool drawInOrder(std::span<const TextPiece> segments, TextDirection direction, int32_t gapExtra) {
    for (const DirectedPiece& piece : orderPieces(segments, direction)) {
      const RDParagraphElement& element = *piece.element;
      if (!selectLook(element)) return false;
      const int64_t left = std::exchange(x_, x_ + element.TextWidth(piece.from, piece.to));
      if (element.HasFixedPitch())
        putInCells(left, piece);
      else
        putDirected(left, piece.text(), piece.direction);
      if (element.IsFieldElement()) markField(element, left);
      if (piece.endsGap && gapExtra) widenGap(element, gapExtra);
    }
    return true;
  }

  void putDirected(int64_t x, std::string_view text, TextDirection direction) {
    put(x, std::string(directionMark(direction)).append(text), {});
  }

  // Each cluster stands in the middle of a cell.
  void putInCells(int64_t left, const DirectedPiece& piece) {
    const Advances& advances = piece.element->GetFontColour().GetFont()->GetAdvances();
    const int64_t pitch = piece.element->GetCharacterSpacing();
    const std::vector<size_t> ends = clusterEnds(piece.text());
    for (size_t cell = 0; cell < ends.size(); ++cell) {
      const size_t i = piece.direction == TextDirection::RightToLeft ? ends.size() - 1 - cell : cell;
      const std::string_view cluster = piece.text().substr(0, ends[i]).substr(i ? ends[i - 1] : 0);
      putDirected(left + int64_t(cell) * pitch + (pitch - advances.width(cluster)) / 2, cluster,
                  piece.direction);
    }
  }

  Rect toDevice(const Rect& twips) const {
    return context_.TwipsRectToDevice(frame_ ? frame_->RotateRect(twips) : twips);
  }

  void markField(const RDParagraphElement& field, int64_t left) {
    const int64_t top = baseline_ - field.GetFontMetrics().ascent;
    const Rect box{toTwips(left), toTwips(top), toTwips(x_), toTwips(top + field.GetFontMetrics().height)};
    drawFieldMarks(dc_, toDevice(box), toDevice(box_), colourOf(field));
  }

  const RDParagraph& paragraph_;
  QMDrawContext& context_;
  CDC& dc_;
  const Rect& box_;
  const TextDrawing& drawing_;
  const QMRotation* frame_;
  const bool shaped_;
  const Color colourBefore_;
  const bool opaqueBefore_;
  int64_t x_ = 0, baseline_ = 0;
  std::vector<int32_t> advances_;
};

class LineWriter {
 public:
  LineWriter(const RDParagraph& paragraph, QMTSLVStream& stream, PageFontTable& fonts, int32_t alignment)
      : paragraph_(paragraph),
        stream_(stream),
        fonts_(fonts),
        alignment_(alignment == vrDefaultAlign ? vrLeftAlign : alignment) {}

  // A paragraph that began on the page before has no first line here. `withinText`: this page has the text
  // before it, too.
  ErrorCode beginParagraph(uint32_t line, bool withinText = false) {
    const ParagraphFormat& format = paragraph_.GetFormat();
    const int32_t firstLine = !line || paragraph_.StartsAfterBreak(line) ? format.firstLineIndent : 0;
    const bool isShort = withinText && firstLine >= 0;
    if (auto e = stream_.BeginRecord(ParagraphTag, kPageRecordVersion, 2)) return e;
    // WriteBool serves enumerations too.
    if (auto e = stream_.WriteBool(isCutAtTop_ ? vrLeftAlign : alignment_)) return e;
    for (int32_t indent : {isShort ? firstLine : 0, format.leftIndent, format.rightIndent})
      if (auto e = stream_.WriteCompactLong(indent)) return e;
    if (auto e = stream_.WriteBool(format.lineSpacingType)) return e;
    if (auto e = stream_.WriteLong(format.lineSpacing)) return e;
    if (auto e = isShort ? 0 : stream_.WriteLong(firstLine)) return e;
    if (auto e = stream_.EndRecord()) return e;

    for (const RDTabStop& stop : format.tabStops) {
      if (auto e = stream_.BeginRecord(TabStopTag, kPageRecordVersion, 1)) return e;
      if (auto e = stream_.WriteCompactLong(stop.position)) return e;
      if (auto e = stream_.WriteBool(int(stop.alignment))) return e;
      if (auto e = stream_.EndRecord()) return e;
    }
    return 0;
  }

  ErrorCode endParagraph() { return writeMark(ParagraphEndTag); }

  // A word that fills its lines alone keeps to the left. Where it began on the page before, viewers see that
  // only if its rest is a paragraph by itself.
  void startAt(uint32_t line) {
    isCutAtTop_ = line && alignment_ > vrLeftAlign && paragraph_.GetLineSplit(line);
  }

  ErrorCode writeLine(uint32_t line, int32_t yOffset, bool isFirst) {
    const bool endsCut = isCutAtTop_ && !paragraph_.GetLineSplit(line);
    if (endsCut) isCutAtTop_ = false;
    const bool begins = endsCut || beginsParagraph(line);
    if (begins) {
      if (auto e = endParagraph()) return e;
      if (auto e = beginParagraph(line, true)) return e;
    }
    const int64_t baseline = int64_t(paragraph_.GetLineAscent(line)) + paragraph_.GetLineTop(line) + yOffset;
    if (auto e = stream_.BeginRecord(LineTag, kPageRecordVersion, 1)) return e;
    if (auto e = stream_.WriteCompactLong(toTwips(baseline))) return e;
    if (auto e = stream_.EndRecord()) return e;
    if (isFirst || begins) mark_ = markOfFirstLine(paragraph_, line);
    ErrorCode failure = 0;
    forEachPieceOfLine(paragraph_, line, [&](const TextPiece& piece) {
      if (!failure) failure = writePiece(piece);
    });
    return failure ? failure : writeMark(LineEndTag);
  }

 private:
  // Whether the line begins a new paragraph on the page. Viewers see from paragraphs which lines are first
  // and last, and where the direction may be another one.
  bool beginsParagraph(uint32_t line) const {
    if (!line || !paragraph_.StartsAfterBreak(line)) return false;
    if (paragraph_.GetFormat().firstLineIndent || alignment_ > vrLeftAlign || needsShaping(paragraph_))
      return true;
    const RDParagraphElement& element = paragraph_.GetElement(paragraph_.GetLineStart(line).start.element);
    const RDReportObject* owner = paragraph_.GetOwner();
    // A line end has two characters, so a shorter text has none.
    return (element.IsFieldValueText() || (owner && owner->IsFieldObject())) && element.GetText().size() >= 2;
  }

  ErrorCode writeMark(PageTag tag) {
    if (auto e = stream_.BeginRecord(tag, kPageRecordVersion, 0)) return e;
    return stream_.EndRecord();
  }

  ErrorCode writeFont(PageTag tag, int16_t font) {
    if (auto e = stream_.BeginRecord(tag, kPageRecordVersion, 1)) return e;
    if (auto e = stream_.WriteCompactShort(font)) return e;
    return stream_.EndRecord();
  }

  ErrorCode writeRun(const TextPiece& run, int16_t font) {
    std::string text(std::exchange(mark_, {}));
    text += run.text();
    QMString::Replace(text, "\u00A0", " ");  // The lines are made, so nothing more needs a no-break space.
    const LogicalFont* face = run.element.GetFontColour().GetFont();
    if (auto e = stream_.BeginRecord(RunTag, kPageRecordVersion, 4)) return e;
    if (auto e = stream_.WriteCompactShort(font)) return e;
    if (auto e = stream_.WriteStringInCharset(text, face ? face->GetCharSet() : 0)) return e;
    if (auto e = stream_.WriteCompactLong(run.element.GetCharacterSpacing())) return e;
    return stream_.EndRecord();
  }

  ErrorCode writePiece(const TextPiece& piece) {
    const int16_t font = fonts_.LookupObjectIndex(*piece.element.GetFontColour().values());
    if (piece.from == piece.to) return writeFont(EmptyRunTag, font);
    ErrorCode failure = 0;
    forEachRun(paragraph_.GetElements(), piece, [&](const TextPiece& run, bool beforeTab) {
      if (!failure && run.from != run.to) failure = writeRun(run, font);
      if (!failure && beforeTab) failure = writeFont(TabTag, font);
    });
    return failure;
  }

  const RDParagraph& paragraph_;
  QMTSLVStream& stream_;
  PageFontTable& fonts_;
  int32_t alignment_;
  std::string_view mark_;  // for the next text
  bool isCutAtTop_ = false;
};

}  // namespace

void drawFieldMarks(CDC& dc, const Rect& box, const Rect& bounds, Color colour) {
  struct Side {
    int64_t at, inwards;
  };
  for (Side x : {Side{box.left, 1}, Side{int64_t(box.right) - 1, -1}})
    for (Side y : {Side{box.top, 1}, Side{int64_t(box.bottom) - 1, -1}}) {
      const Point corner{toTwips(x.at), toTwips(y.at)};
      if (!bounds.contains(corner)) continue;
      dc.SetPixel(corner, colour);
      for (int32_t i = 1; i < kMarkLength; ++i) {
        dc.SetPixel({toTwips(x.at + i * x.inwards), corner.y}, colour);
        dc.SetPixel({corner.x, toTwips(y.at + i * y.inwards)}, colour);
      }
    }
}

void RDParagraph::DrawLines(QMDrawContext& context, const Rect& box, const TextDrawing& drawing,
                            const QMRotation* frame) const {
  const uint32_t first = drawing.lines.first, end = endOfRange(*this, drawing.lines);
  if (first >= end || !context.GetDC()) return;
  LinePainter painter(*this, context, box, drawing, frame);
  for (uint32_t line = first; line < end; ++line) {
    const int64_t top = int64_t(box.top) + GetLineTop(line) - GetLineTop(first);
    if (top >= box.bottom) return;
    if (!IsLineSuppressed(line) && !painter.draw(line, top)) return;
  }
}

ErrorCode RDParagraph::SaveFormattedLines(QMTSLVStream& stream, bool& last, int32_t yOffset, LineRange range,
                                          std::optional<int32_t> alignment) const {
  auto* fonts = dynamic_cast<PageFontTable*>(&stream);
  if (!fonts) return QMSetError(error::notSupported);
  LineWriter writer(*this, stream, *fonts, alignment.value_or(format_.alignment));
  const uint32_t end = endOfRange(*this, range);
  writer.startAt(range.first);
  if (auto e = writer.beginParagraph(range.first)) return e;
  for (uint32_t line = range.first; line < end; ++line)
    if (auto e = IsLineSuppressed(line) ? 0 : writer.writeLine(line, yOffset, line == range.first)) return e;
  last = lines_ && IsAtEnd(GetLineStart(end).start);
  return writer.endParagraph();
}

}  // namespace vr
