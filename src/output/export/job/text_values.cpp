/*
 * Turns values and text objects into the records that export libraries read. Marked-up values go
 * through the import of paragraphs, while others are taken as they are. For lines, the paragraphs
 * are first broken for the object's width, then each line is cut into pieces with a position, a
 * width and a font. The records and their texts live in members of LentText, so the next call of
 * the same kind replaces them.
 */
#include "output/export/job/text_values.h"

#include "output/export/layout/resolved_formats.h"
#include "report/text/line_order.h"
#include "report/text/line_runs.h"
#include "values/format_values.h"

namespace vr {
namespace {

bool isMarkedUp(const RDStringFieldFormatInstance& format) {
  return format.textFormat == vrRTFText || format.textFormat == vrHTMLText;
}

// Only the indents come from the field's format; the rest keeps the defaults of ParagraphFormat.
ParagraphFormat paragraphFormatFor(const RDStringFieldFormatInstance& format) {
  ParagraphFormat paragraph;
  paragraph.leftIndent = format.leftIndent;
  paragraph.rightIndent = format.rightIndent;
  paragraph.firstLineIndent = format.firstLineIndent;
  return paragraph;
}

// The pieces of a line from left to right, each between two tabs or two changes of font.
class LinePieces {
 public:
  LinePieces(const RDParagraph& paragraph, uint32_t line, int32_t alignment, RecordArena& arena)
      : paragraph_(paragraph), line_(line), next_(paragraph.GetLineStart(line + 1)), arena_(arena) {
    const ParagraphFormat& format = paragraph.GetFormat();
    // The room left over decides where the line begins. With a width of 5000, a right indent of
    // 200 and a right edge of 3800, 1000 is spare: a right-aligned line begins at 1000, a centred
    // one at 500, others at 0. Indents are added to x_ afterwards.
    const int64_t spare = int64_t(paragraph.GetLines()->width) - format.rightIndent - next_.rightEdge;
    left_ = alignment == vrRightAlign ? spare : alignment == vrHorCenterAlign ? spare / 2 : 0;
    x_ = left_ + format.leftIndent + (paragraph.StartsAfterBreak(line) ? format.firstLineIndent : 0);
    if (alignment == vrJustified) gapExtra_ = next_.spaceExtra;
  }

  ExportList<ExportTextPiece> List() {
    const bool shaped = needsShaping(paragraph_);
    uint32_t tab = paragraph_.GetLineStart(line_).firstTab;
    std::vector<TextPiece> stretch;
    forEachPieceOfLine(paragraph_, line_, [&](const TextPiece& piece) {
      forEachRun(paragraph_.GetElements(), piece, [&](const TextPiece& run, bool beforeTab) {
        stretch.push_back(run);
        // The line's tabs end where those of the next line begin. With first tabs 2 and 4, tabs[2]
        // and tabs[3] belong to this line, and only text behind them is widened for justification,
        // because x_ is set anew at each stop.
        const bool isLast = tab == next_.firstTab;
        if (shaped && !beforeTab) return;  // The run is put in order together with those that follow.
        place(std::exchange(stretch, {}), shaped, isLast ? gapExtra_ : 0);
        if (beforeTab && !isLast) x_ = left_ + paragraph_.GetLines()->tabs[tab++];
      });
    });
    // Places the shaped runs behind the last tab, which no tab has flushed. Without shaping, the
    // stretch is already empty here.
    place(stretch, shaped, gapExtra_);
    return arena_.List(pieces_);
  }

 private:
  void place(std::span<const TextPiece> stretch, bool shaped, int64_t gapExtra) {
    if (shaped) {
      for (const DirectedPiece& piece : orderPieces(stretch, directionOfLine(paragraph_, line_)))
        add(*piece.element, piece.text(),
            piece.element->TextWidth(piece.from, piece.to) + (piece.endsGap ? gapExtra : 0));
      return;
    }
    // With a width of 900, three gaps and 20 extra for each, a run takes 960.
    for (const TextPiece& run : stretch) add(run.element, run.text(), run.width() + run.gaps() * gapExtra);
  }

  void add(const RDParagraphElement& element, std::string_view text, int64_t width) {
    // An empty text leaves x_ where it is, so its width is not counted either.
    if (text.empty()) return;
    auto& font = arena_.Make<ExportFontInfo>();
    FillRecord(font, *element.GetFontColour().values());
    auto& piece = arena_.Make<ExportTextPiece>();
    // Only the record is in twips. x_ goes on in the paragraph's own units, so conversion does not
    // add up from piece to piece.
    piece.left = toTwips(x_);
    piece.width = toTwips(width);
    piece.font = &font;
    piece.text = arena_.Text(text);
    pieces_.push_back(&piece);
    x_ += width;
  }

  const RDParagraph& paragraph_;
  const uint32_t line_;
  const RDLineRecord& next_;  // behind the line; it has the line's measures
  RecordArena& arena_;
  // Where the line begins by its alignment, where the next piece does, and what a justified line adds to each
  // gap behind its last tab.
  int64_t left_ = 0, x_ = 0, gapExtra_ = 0;
  std::vector<const ExportTextPiece*> pieces_;
};

}  // namespace

ErrorCode plainTextOf(std::string_view value, const RDStringFieldFormatInstance& format,
                      RDReportObject& shownIn, std::string& text) {
  // If the import fails, the caller is left with the value including its marks.
  text = value;
  if (!isMarkedUp(format)) return 0;
  RDParagraphArray paragraphs;
  if (auto e = RDTextObject::ImportParagraphs(value, format.textFormat, {}, shownIn, paragraphs)) return e;
  text = paragraphs.GetText(/*lineFeeds=*/true);
  return 0;
}

ErrorCode LentText::DescribeValue(std::string_view value, const RDStringFieldFormatInstance& format,
                                  const RDFontColourInstance& look, RDReportObject& shownIn,
                                  const ExportTextInfo*& info) {
  // Cleared before the text object is replaced, because the layout's records describe the old one.
  layout_.Clear();
  text_ = std::make_unique<RDTextObject>();
  if (isMarkedUp(format)) {
    RDParagraphArray paragraphs;
    if (auto e = RDTextObject::ImportParagraphs(value, format.textFormat, look, shownIn, paragraphs))
      return e;
    while (!paragraphs.IsEmpty()) text_->AddParagraph(paragraphs.RemoveAt(0));
  } else {
    text_->AddParagraph(std::make_unique<RDParagraph>(&shownIn, paragraphFormatFor(format)))
        .AddElement(makeRef<RDTextElement>(std::string(value), look.font.get(), look.colour));
  }
  info = layout_.DescribeText(*text_);
  return 0;
}

ErrorCode LentText::DescribeLines(const RDTextObject& object, RDParagraphArray& paragraphs,
                                  const ExportTextLayout*& layout) {
  arena_.Clear();
  // Has to come before the loop, which reads the lines that this makes. It changes the caller's
  // paragraphs.
  paragraphs.BreakAllParagraphs({object.GetTextRoom().cx});
  std::vector<const ExportTextLine*> lines;
  int64_t top = 0;
  for (auto& paragraph : paragraphs) {
    // An alignment set on the object wins over that of each paragraph.
    const int32_t alignment = object.GetAlignmentOverride().value_or(paragraph->GetFormat().alignment);
    for (uint32_t line = 0; line < paragraph->GetLineCount(); ++line) {
      if (paragraph->IsLineSuppressed(line)) continue;
      auto& record = arena_.Make<ExportTextLine>();
      // Line tops count from their paragraph: a line at 240 in a paragraph that begins at 600 lies
      // at 840.
      record.top = toTwips(top + paragraph->GetLineTop(line));
      record.height = paragraph->GetLineTop(line + 1) - paragraph->GetLineTop(line);
      record.ascent = paragraph->GetLineAscent(line);
      record.pieces = LinePieces(*paragraph, line, alignment, arena_).List();
      lines.push_back(&record);
    }
    top += paragraph->GetHeight();
  }
  auto& record = arena_.Make<ExportTextLayout>();
  record.height = toTwips(top);
  record.lines = arena_.List(lines);
  layout = &record;
  return 0;
}

}  // namespace vr
