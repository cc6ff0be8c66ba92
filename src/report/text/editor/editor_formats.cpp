// Fonts, colours, paragraphs and tabs, and the runs that a text object reads back. Plain numbers in calls of
// the engine are explained beside its entries in engine_api.h.
#include <algorithm>

#include "framework/draw/char_format.h"
#include "platform/base/enum_size.h"
#include "platform/base/text.h"
#include "platform/draw/scripts.h"
#include "report/text/editor/engine_formats.h"
#include "report/text/editor/rich_text_editor.h"
#include "report/text/field_element.h"

namespace vr {
namespace {

constexpr int32_t EngineParagraph::*kIndentFields[] = {  // by Indent
    &EngineParagraph::firstLineIndent, &EngineParagraph::leftIndent, &EngineParagraph::rightIndent};
static_assert(std::size(kIndentFields) == enumSize<Indent>());

EngineFont selectedFont(EngineDocument* document) {
  const EngineLock lock;
  EngineFont font{}, mask{};
  pgGetFontInfo(document, 0, 0, &font, &mask);
  return font;
}

EngineStyle selectedStyle(EngineDocument* document) {
  const EngineLock lock;
  EngineStyle style{}, mask{};
  pgGetStyleInfo(document, 0, 0, &style, &mask);
  return style;
}

EngineParagraph selectedParagraph(EngineDocument* document) {
  const EngineLock lock;
  EngineParagraph format{}, mask{};
  pgGetParInfo(document, 0, 0, &format, &mask);
  return format;
}

void applyStyle(EngineDocument* document, const EngineChange<EngineStyle>& change,
                const EngineRange* range = nullptr) {
  const EngineLock lock;
  pgSetStyleInfo(document, range, &change.values, &change.mask, 0);
}

void applyParagraph(EngineDocument* document, const EngineChange<EngineParagraph>& change) {
  const EngineLock lock;
  pgSetParInfo(document, nullptr, &change.values, &change.mask, 0);
}

EngineColor engineColourOf(Color colour) {
  EngineColor result{};
  pgOSToPgColor(colour, &result);
  return result;
}

Color colourOf(const EngineColor& colour) {
  Color result{};
  pgColorToOS(&colour, &result);
  return result;
}

std::string selectedText(EngineDocument* document) {
  EngineMemory* const copy = pgCopyText(document, 0, 1);
  std::string text;
  if (const UsedMemory<const char> bytes(copy); bytes) text.assign(bytes.get(), size_t(GetMemorySize(copy)));
  DisposeMemory(copy);
  return text;
}

std::vector<RDTabStop> tabsOf(EngineDocument* document, TextRange paragraph) {
  EngineMemory* const list = pgAllocateNewRef(&GetEngineGlobals()->memory, sizeof(EngineTab), 0, 2, 0);
  const EngineRange range{paragraph.begin, paragraph.end};
  pgGetTabList(document, &range, list, 0, 0);
  ParagraphFormat format;
  if (const UsedMemory<const EngineTab> tabs(list); tabs)
    for (const EngineTab& tab : std::span(tabs.get(), size_t(GetMemorySize(list))))
      if (const auto alignment = tabAlignmentOf(tab.kind)) format.AddTabStop({tab.position, *alignment});
  DisposeMemory(list);
  return format.tabStops;
}

void setTab(EngineDocument* document, EngineTab tab) {
  const EngineLock lock;
  pgSetTab(document, nullptr, &tab, 0);
}

}  // namespace

// ---- Reading runs

// Longer runs come in pieces.
RDRichTextDocument::Run RDRichTextEditor::ReadRun(int32_t& offset, int32_t end) const {
  const EngineLock lock;
  EngineStyleWalk walk{offset, nullptr, end};
  {
    const UsedMemory<EngineDocRecord> record(document_);
    pgPrepareStyleWalk(record.get(), offset, &walk, 0);
    pgPrepareStyleWalk(record.get(), 0, nullptr, 0);
  }
  const int32_t begin = std::exchange(offset, std::min(walk.nextRun, end));
  const SelectedForNow selected(document_, {begin, offset});
  const EngineStyle style = selectedStyle(document_);
  Run run{selectedText(document_), fontKeyOf(selectedFont(document_), style), colourOf(style.textColour),
          style.characterSpacing};
  if (run.text.empty() && begin < offset) run.field = GetSelectedEmbedAt(1);  // An embed has no text.
  constexpr size_t kLongestRun = RDTextElement::kLongestRun;
  if (run.text.size() > kLongestRun) {
    const size_t whole =
        fittingBeginning(run.text, [](std::string_view part) { return part.size() <= kLongestRun; });
    run.text.resize(whole ? whole : characterStart(run.text, kLongestRun));
    offset = begin + int32_t(characterCount(run.text));
  }
  return run;
}

// ---- Characters

FontKey RDRichTextEditor::GetFontAndStyle() const {
  return fontKeyOf(selectedFont(document_), selectedStyle(document_));
}

FontCharFormat RDRichTextEditor::GetFontDescription() const {
  return GetFontAndStyle().toCharFormat();
}

void RDRichTextEditor::SetDefaultFont(const FontKey& font) {
  const EngineLock lock;
  if (EngineGlobals* globals = GetEngineGlobals()) vr::setDefaultFont(*globals, font);
}

void RDRichTextEditor::ApplyFontDescription(const FontCharFormat& format) {
  const EngineLock lock;
  constexpr struct {
    uint32_t bit;
    int16_t EngineStyle::*field;
  } kFlags[] = {
      {CFM_BOLD, &EngineStyle::bold},
      {CFM_ITALIC, &EngineStyle::italic},
      {CFM_UNDERLINE, &EngineStyle::underline},
      {CFM_STRIKEOUT, &EngineStyle::strikeOut},
  };
  const FontKey key = FontKey().changedBy(format);
  EngineChange<EngineStyle> change = engineStyleOf(key);
  for (const auto& flag : kFlags)
    if (!(format.mask & flag.bit)) change.mask.*flag.field = 0;
  if (!(format.mask & CFM_SIZE)) change.mask.size = 0;
  applyStyle(document_, change);
  if (!(format.mask & (CFM_FACE | CFM_CHARSET))) return;
  const EngineFont font = engineFontOf(key), mask = everyEngineField<EngineFont>();
  pgSetFontInfo(document_, nullptr, &font, &mask, 0);
}

void RDRichTextEditor::ApplyFontDescriptionToAll(const FontCharFormat& format) {
  const EngineLock lock;
  SelectAll();
  ApplyFontDescription(format);
}

Color RDRichTextEditor::GetTextColor() const {
  return colourOf(selectedStyle(document_).textColour);
}
void RDRichTextEditor::SetTextColor(Color colour) {
  applyStyle(document_, EngineChange<EngineStyle>().set(&EngineStyle::textColour, engineColourOf(colour)));
}
void RDRichTextEditor::SetTextColorForAll(Color colour) {
  const EngineLock lock;
  SelectAll();
  SetTextColor(colour);
  SetSelection({});
}

Color RDRichTextEditor::GetBackColor() const {
  return colourOf(selectedStyle(document_).backColour);
}
void RDRichTextEditor::SetBackColorForAll(Color colour) {
  const EngineLock lock;
  const EngineRange all{0, GetTextSize()};
  applyStyle(document_, EngineChange<EngineStyle>().set(&EngineStyle::backColour, engineColourOf(colour)),
             &all);
}

void RDRichTextEditor::SetEngineBackColor(Color colour) {
  const EngineLock lock;
  if (EngineGlobals* globals = GetEngineGlobals()) globals->backColour = engineColourOf(colour);
}

Color RDRichTextEditor::GetPageColor() const {
  const EngineLock lock;
  EngineColor colour{};
  pgGetPageColor(document_, &colour);
  return colourOf(colour);
}
void RDRichTextEditor::SetPageColor(Color colour) {
  const EngineLock lock;
  const EngineColor page = engineColourOf(colour);
  pgSetPageColor(document_, &page);
}

int32_t RDRichTextEditor::GetCharSpacing() const {
  return selectedStyle(document_).characterSpacing;
}
void RDRichTextEditor::SetCharSpacing(int32_t points) {
  applyStyle(document_, EngineChange<EngineStyle>().set(&EngineStyle::characterSpacing, points));
}

// ---- Paragraphs

int32_t RDRichTextEditor::GetNumPars() const {
  const EngineLock lock;
  return std::max(pgNumPars(document_), 1);
}

TextRange RDRichTextEditor::GetParagraphRange(int32_t paragraph) const {
  const EngineLock lock;
  TextRange range;
  pgParNumToOffset(document_, paragraph, &range.begin, &range.end);
  return range;
}

ErrorCode RDRichTextEditor::GetParagraphFormat(int32_t paragraph, ParagraphFormat& format) const {
  const EngineLock lock;
  const TextRange range = GetParagraphRange(paragraph);
  const SelectedForNow selected(document_, {range.begin, range.end});
  for (Indent which : {Indent::FirstLine, Indent::Left, Indent::Right})
    format.indent(which) = GetIndent(which);
  format.alignment = alignmentOf(selectedParagraph(document_).justification);
  format.lineSpacing = GetLineSpacing(format.lineSpacingType);
  format.tabStops = tabsOf(document_, range);
  return 0;
}

int32_t RDRichTextEditor::GetAlignment() const {
  const int32_t alignment = alignmentOf(selectedParagraph(document_).justification);
  return alignment == vrDefaultAlign ? vrLeftAlign : alignment;
}
void RDRichTextEditor::SetAlignment(int32_t alignment) {
  if (const auto justification = justificationOf(alignment))
    applyParagraph(document_,
                   EngineChange<EngineParagraph>().set(&EngineParagraph::justification, *justification));
}
void RDRichTextEditor::SetAlignmentForAll(int32_t alignment) {
  const EngineLock lock;
  SelectAll();
  SetAlignment(alignment);
  SetSelection({});
}

int32_t RDRichTextEditor::GetIndent(Indent which) const {
  return selectedParagraph(document_).*kIndentFields[int(which)];
}
void RDRichTextEditor::SetIndent(Indent which, int32_t value) {
  applyParagraph(document_, EngineChange<EngineParagraph>().set(kIndentFields[int(which)], value));
}
void RDRichTextEditor::SetIndentForAll(Indent which, int32_t value) {
  const EngineLock lock;
  SelectAll();
  SetIndent(which, value);
  SetSelection({});
}

int32_t RDRichTextEditor::GetLineSpacing(VRLineSpacingType& type) const {
  const EngineParagraph format = selectedParagraph(document_);
  type = format.exactSpacing ? vrExactSpacing : vrMultipleSpacing;
  return format.exactSpacing ? format.exactSpacing : format.lineSpacing;
}
void RDRichTextEditor::SetLineSpacing(int32_t value, VRLineSpacingType type) {
  const bool isExact = type == vrExactSpacing;
  applyParagraph(document_, EngineChange<EngineParagraph>()
                                .set(&EngineParagraph::lineSpacing, isExact ? 0 : value)
                                .set(&EngineParagraph::exactSpacing, isExact ? value : 0));
}

// ---- Tabs

void RDRichTextEditor::SetTab(RDTabStop stop) {
  setTab(document_, {tabKindOf(stop.alignment), stop.position});
}
void RDRichTextEditor::ClearTabAt(int32_t position) {
  setTab(document_, {EngineTabKind::None, position});
}

void RDRichTextEditor::ReplaceTabs(std::span<const RDTabStop> stops) {
  const EngineLock lock;
  const int32_t last = pgOffsetToParNum(document_, GetSelection().end);
  for (int32_t paragraph = GetSelectedParagraph(); paragraph <= last; ++paragraph)
    for (const RDTabStop& old : tabsOf(document_, GetParagraphRange(paragraph))) ClearTabAt(old.position);
  for (const RDTabStop& stop : stops) SetTab(stop);
}

void RDRichTextEditor::ResetTabBase() {
  const EngineLock lock;
  pgSetTabBase(document_, -1);
}

}  // namespace vr
