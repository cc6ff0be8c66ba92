// A text object measured, formatted for a record, drawn, and written to a page.
#include "framework/draw/draw_context.h"
#include "platform/base/text.h"
#include "platform/window/application.h"
#include "report/objects/object_format.h"
#include "report/text/cut_text.h"
#include "report/text/line_runs.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

constexpr uint16_t kPageTagWithFields = 27, kPageEndTag = 29;  // 28 is a text without fields, with its lines

// In the result cx is the length of a line and cy the room across the lines. A box 3000 wide and
// 500 high gives {3000, 500}, but {500, 3000} when turned. The 64-bit parameters let callers
// subtract without overflow.
Size alongLines(int64_t width, int64_t height, uint16_t rotation) {
  return isTurned(rotation) ? Size{toTwips(height), toTwips(width)} : Size{toTwips(width), toTwips(height)};
}

// Font and colour come from the look, and only the character spacing from the model, which may be
// null.
Ref<RDTextElement> makeRunLike(const RDParagraphElement* model, std::string text, const RDFontColour& look) {
  auto run = makeRef<RDTextElement>(std::move(text), look.GetFont(), look.GetColour());
  if (model) run->SetCharacterSpacing(model->GetCharacterSpacing());
  return run;
}

// Adds to the last paragraph, so the caller must have added one. A field with formatted text gets
// the whole array and may add paragraphs; the elements after it then go into the last of those.
ErrorCode appendFormatted(const Ref<RDParagraphElement>& element, const TextRecord& record,
                          const ParagraphFormat& format, RDParagraphArray& paragraphs) {
  if (!element->IsFieldElement()) {
    // Without a look of the record's own the design's element itself is used, not a copy.
    paragraphs.Last().AddElement(record.look ? makeRunLike(element.get(), element->GetText(), *record.look)
                                             : element);
    return 0;
  }
  const auto& field = static_cast<const RDFieldElement&>(*element);
  if (field.HasFormattedTextValue()) return field.BuildFormattedElements(record, format, paragraphs);
  Ref<RDTextElement> value;
  if (auto e = field.FormatToTextElement(record, value)) return e;
  paragraphs.Last().AddElement(std::move(value));
  return 0;
}

}  // namespace

uint16_t RDTextObject::rotation() const {
  return (*GetObjectFormat())->rotation;
}

void RDTextObject::discardLines() {
  for (auto& paragraph : paragraphs_) paragraph->DiscardLines();
}

// ---- The size

void RDTextObject::SetRect(const Rect& rect) {
  // Only another size breaks lines elsewhere, so a mere move keeps them. The comparison has to
  // come before the base class stores the new rectangle.
  if (rect.size() != GetSize()) discardLines();
  RDReportObject::SetRect(rect);
  fitEditor();
}

// While the text is edited, the visible area in pixels stays as it is and only the line width is
// taken anew from textRect, by way of SetWindowArea.
void RDTextObject::fitEditor() {
  if (!editHighlight_)
    SetEditArea(textRect());
  else if (engine_)  // What is seen of it is its window's matter.
    SetWindowArea(engine_->GetAreaBounds());
}

void RDTextObject::InvalidateLayout() {
  if (engine_) engine_->UseMeasuringContext(GetPaigeManager());
  // Edits are read back first, because OnParagraphsChanged empties the editor and fills it from
  // the paragraphs. If the reading fails the editor is not refilled, so the edits remain there.
  ErrorCode failure = ReadBackEdits();
  if (!failure) failure = OnParagraphsChanged();
  report(failure);
}

std::optional<Size> RDTextObject::GetNaturalSize() const {
  const LogicalFont* font = newTextFont();
  if (!font) return {};
  // An estimate for a single line: 10 characters at an average of 120 twips give a width of 1200.
  // The product is formed in 64 bits, as a long text could overflow 32.
  return Size{toTwips(int64_t(characterCount(GetText())) * font->GetMetrics().aveCharWidth),
              font->GetMetrics().height};
}

// The highest run counts, as it does for the editor. A report that is opened has no editors yet.
static int32_t ascentOfFirstLine(const RDParagraph& paragraph, int32_t width) {
  // Zero tells GetBaseline to use the font for new text. A single element needs no lines, since it
  // alone sets the height of the first one.
  if (paragraph.GetElements().empty()) return 0;
  if (paragraph.GetElements().size() == 1) return paragraph.GetElements()[0]->GetFontMetrics().ascent;
  RDParagraphArray lines;
  lines.Add(paragraph.Share());
  lines.BreakAllParagraphs({width});
  return lines[0]->GetLineStart(1).ascent;
}

std::optional<int32_t> RDTextObject::GetBaseline() const {
  // A loaded editor is asked first, since it may hold edits that the paragraphs lack. There is no
  // baseline only if the text gives none and there is no font for new text either.
  const int32_t ascent = engine_                 ? engine_->GetFirstLineAscent()
                         : paragraphs_.IsEmpty() ? 0
                                                 : ascentOfFirstLine(*paragraphs_[0], GetTextRoom().cx);
  if (ascent) return ascent;
  const LogicalFont* font = newTextFont();
  return font ? std::optional(font->GetMetrics().ascent) : std::nullopt;
}

void RDTextObject::AdjustMinimumSize(Size& least) const {
  int32_t& length = isTurned(rotation()) ? least.cy : least.cx;
  for (auto& paragraph : paragraphs_) {
    const ParagraphFormat& format = paragraph->GetFormat();
    length = std::max(length, toTwips(int64_t(format.leftIndent) + format.rightIndent +
                                      std::max(format.firstLineIndent, 0)));
  }
}

// Keeps the number of whole lines. A height of 500 with old lines of 240 holds 2, so new lines of
// 300 give 600; a box lower than one line counts as one. A text that may not grow keeps its size.
Size RDTextObject::ResizeForFont(const LogicalFont& font) const {
  const LogicalFont* before = GetFontAt(0);
  if (!MayGrow() || !before) return GetSize();
  const FontMetrics &old = before->GetMetrics(), &now = font.GetMetrics();
  // Both values serve as divisors for the new size, so a font without usable metrics leaves the
  // size alone.
  if (lineHeightOf(old) <= 0 || old.aveCharWidth <= 0) return GetSize();
  const int64_t lines = std::max<int64_t>(GetHeight() / lineHeightOf(old), 1);
  return {widthInFont(GetWidth(), old, now), toTwips(lineHeightOf(now) * lines)};
}

Rect RDTextObject::textRect() const {
  const Rect box = GetContentRect();
  return {toTwips(int64_t(box.left) + contentInsets.left), toTwips(int64_t(box.top) + contentInsets.top),
          toTwips(int64_t(box.right) - contentInsets.right),
          toTwips(int64_t(box.bottom) - contentInsets.bottom)};
}

// Unlike textRect this follows the rotation: cx is the length of a line on the page, also for a
// turned text.
Size RDTextObject::GetTextRoom() const {
  return alongLines(int64_t(GetWidth()) - contentInsets.left - contentInsets.right,
                    int64_t(GetHeight()) - contentInsets.top - contentInsets.bottom, rotation());
}

// The design view makes its lines anew afterwards: in a low box it keeps the text on one. A turned text is
// edited upright, with other lines than it has on the page.
int32_t RDTextObject::MeasureText() {
  // During editing the editor's own height counts, brought back from device units, so that the box
  // follows what is typed.
  if (editHighlight_ && engine_ && !isTurned(rotation()))
    return engine_->GetDisplayDC().GetScaler().FromDeviceHeight(engine_->GetTotalTextHeight());
  report(ReadBackEdits());
  paragraphs_.BreakAllParagraphs({GetTextRoom().cx});
  const int32_t height = paragraphs_.GetLinesHeight();
  discardLines();
  return height;
}

bool RDTextObject::IsMultiline() const {
  // The number of paragraphs is tested first, so that paragraphs_[0] is not touched in an empty
  // text.
  return paragraphs_.GetSize() != 1 || paragraphs_[0]->GetLineCount() != 1;
}

// ---- For a record

ErrorCode RDTextObject::BuildFormattedParagraphs(const TextRecord& record,
                                                 Ref<RDParagraphArray>& result) const {
  // Stays null on any failure, as the result is set only when all paragraphs are done.
  result = nullptr;
  return guarded([&]() -> ErrorCode {
    auto formatted = makeRef<RDParagraphArray>();
    for (auto& paragraph : paragraphs_) {
      // Without fields and without a look of its own, a paragraph reads the same for every record,
      // so it is shared and not built again.
      if (!record.look && !paragraph->HasFieldElements()) {
        formatted->Add(paragraph->Share());
        continue;
      }
      formatted->Add(std::make_unique<RDParagraph>(paragraph->GetOwner(), paragraph->GetFormat()));
      for (auto& element : paragraph->GetElements())
        if (auto e = appendFormatted(element, record, paragraph->GetFormat(), *formatted)) return e;
    }
    result = std::move(formatted);
    return 0;
  });
}

// Makes one paragraph in the first one's format with a single run. The look falls back to that of
// the first element, and in an empty text to the font for new text.
Ref<RDParagraphArray> RDTextObject::BuildResolvedParagraphs(std::string text,
                                                            const RDFontColour* look) const {
  if (!look) look = GetFirstFontColour();
  auto paragraphs = makeRef<RDParagraphArray>();
  paragraphs->Add(std::make_unique<RDParagraph>(const_cast<RDTextObject*>(this), firstFormat()))
      .AddElement(look ? makeRunLike(firstElement(), std::move(text), *look)
                       : makeRef<RDTextElement>(std::move(text), newTextFont(), Color{}));
  return paragraphs;
}

// ---- Lines

bool RDTextObject::BreakAllParagraphs(LineRoom room, RDParagraphArray* formatted) {
  return (formatted ? *formatted : paragraphs_).BreakAllParagraphs(room);
}

uint32_t RDTextObject::GetTotalLineCount(const RDParagraphArray* formatted) const {
  return ownOr(formatted).GetTotalLineCount();
}

int32_t RDTextObject::GetLinesHeight(const RDParagraphArray* formatted, bool useLimit,
                                     LineRange range) const {
  // A limit of 0 means none was given, and only then does the object's own maximum apply. A limit
  // from the caller stands.
  if (useLimit && !range.limit) range.limit = GetMaxNumberOfLines();
  return ownOr(formatted).GetLinesHeight(range);
}

LinesThatFit RDTextObject::GetLinesThatFit(int32_t available, LineRange range, int32_t printed,
                                           const RDParagraphArray* formatted) const {
  return ownOr(formatted).GetLinesThatFit(available, range, printed);
}

// Lines of one text can be spread over several boxes: drawing.lines.first is the number of lines
// that stand before this box.
void RDTextObject::DrawParagraphs(QMDrawContext& context, const Rect& box, const TextDrawing& drawing,
                                  bool fillAll, RDParagraphArray* formatted) {
  RDParagraphArray& paragraphs = formatted ? *formatted : paragraphs_;
  Size room = alongLines(int64_t(box.right) - box.left, int64_t(box.bottom) - box.top, rotation());
  // Formatted text that already has lines keeps the width stored with them, so that it breaks
  // where it did when it was measured.
  if (formatted && formatted->GetTotalLineCount()) room.cx = (*formatted)[0]->GetLines()->width;
  if (const uint32_t first = drawing.lines.first) {
    if (paragraphs.GetTotalLineCount() < first) paragraphs.BreakAllParagraphs({room.cx});
    // Breaking starts at the top of the text, so the room must also hold the lines skipped. With 3
    // lines of 240 before a box of 1000, cy becomes 1720. Those lines must exist to be measured,
    // hence the break above without a height.
    room.cy = toTwips(int64_t(room.cy) + paragraphs.GetLinesHeight({0, first}));
  }
  paragraphs.BreakAllParagraphs({room.cx, room.cy, fillAll});
  paragraphs.DrawLines(context, box, drawing, rotation());
}

// While the text is highlighted for editing, the editor draws it, since the paragraphs may lag
// behind what is typed. Page colour and area are set before each drawing, as the offset can
// differ.
bool RDTextObject::DrawContent(QMDrawContext& context, Point offset, std::optional<Color> text) {
  const Rect box = textRect().moved(offset);
  if (!editHighlight_ || !engine_) {
    DrawParagraphs(context, box, {.colour = text});
    return true;
  }
  const Color window = GetSysColor(COLOR_WINDOW), page = backColour(window);
  engine_->SetPageColor(page);
  SetEditArea(box);
  engine_->Draw(context.TwipsRectToDevice(box), context, page != window);
  return true;
}

// ---- On pages

ErrorCode RDTextObject::SaveFormattedLines(QMTSLVStream& stream, const RDParagraphArray* formatted,
                                           LineRange range, std::optional<int32_t> alignment) const {
  return ownOr(formatted).SaveFormattedLines(stream, range, alignment);
}

uint16_t RDTextObject::GetExportKind() const {
  return HasFieldElements() ? kPageTagWithFields : kind().exportKind;
}

// A text without fields is the same on all pages, so its lines stand here, once.
ErrorCode RDTextObject::WriteBounds(QMTSLVStream& stream) {
  auto writeName = [&]() -> ErrorCode {
    if (auto e = stream.WriteWord(0)) return e;  // It means nothing, but belongs to the record's form.
    return stream.WriteStringInCharset(GetName());
  };
  // With fields the lines differ from record to record, so only the bounds are written here.
  if (auto e = writeBoundsRecord(stream, writeName); e || HasFieldElements()) return e;
  RDParagraphArray lines;
  for (auto& paragraph : paragraphs_) lines.Add(paragraph->Share());
  const LineRoom room{GetTextRoom().cx, GetTextRoom().cy, MayGrow()};
  lines.BreakAllParagraphs(room);
  // The limit on lines counts only for a text that may grow; 0 sets none. Without a marked version
  // the lines are saved as they were broken.
  const auto marked = MarkIfCut(lines, room, MayGrow() ? GetMaxNumberOfLines() : 0);
  if (auto e = (marked ? *marked : lines).SaveFormattedLines(stream)) return e;
  // Closes the run of lines, and is written only after all of them were saved.
  if (auto e = stream.BeginRecord(kPageEndTag, kPageRecordVersion, 0)) return e;
  return stream.EndRecord();
}

}  // namespace vr
