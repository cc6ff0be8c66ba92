// The texts of a line become one text object.
//
//   run      kind font [colour]
//   kind     0x1004: the number of characters, and a record 0x1005 with the text; 0x1013: a tab
#include "engine/older/converter.h"
#include "engine/older/next_record.h"
#include "engine/older/text_look.h"
#include "report/bands/design_limits.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

constexpr int32_t kTabWidth = 360;  // twips
constexpr char kBlanks[] = " \t\r\n\v\f";

struct Run {
  std::string text;  // empty for a kind that nobody knows
  RDFontColour look;
};

// The text may stand before the font or behind it.
ErrorCode readRun(QMTLVFile& stream, FontManager& fonts, Run& run) {
  uint16_t kind = 0;
  std::string length, text;
  if (auto e = stream.ReadRecord(kind, length)) return e;
  if (kind == older::kTextRun && length.size() < sizeof(uint16_t)) return QMSetError(error::invalidTlvRecord);
  const bool textIsNext = kind == older::kTextRun && older::isNext(stream, older::kRunText);
  if (textIsNext)
    if (auto e = older::readRecord(stream, older::kRunText, text)) return e;
  if (auto e = older::readTextLook(stream, fonts, run.look)) return e;
  if (kind == older::kTabRun) run.text = '\t';
  if (kind != older::kTextRun) return 0;
  if (!textIsNext)
    if (auto e = older::readRecord(stream, older::kRunText, text)) return e;
  const std::string_view characters = withoutEnd(text);
  const size_t count = ByteReader(length).number<uint16_t>();
  if (count > characters.size()) return QMSetError(error::invalidTlvRecord);
  run.text = fromCodePage(characters.substr(0, count));
  return 0;
}

}  // namespace

ErrorCode RDLegacyReportConverter::ReadTextRuns(QMTLVFile& stream, uint16_t count, RDSection& section,
                                                int32_t y, older::LineLook& line) {
  auto paragraph = std::make_unique<RDParagraph>();
  int32_t leading = 0;
  int64_t width = 0;
  bool isBlank = true;
  for (uint16_t i = 0; i < count; ++i) {
    Run run;
    if (auto e = readRun(stream, *report_.GetFontManager(), run)) return e;
    const FontMetrics& font = run.look.GetFont()->GetMetrics();
    line.ascent = std::max(line.ascent, font.ascent);
    line.descent = std::max(line.descent, font.descent + font.externalLeading);
    leading = std::max(leading, font.externalLeading);
    if (run.text.empty()) continue;
    isBlank = isBlank && run.text.find_first_not_of(kBlanks) == std::string::npos;
    const bool isTab = run.text == "\t";
    const auto element = makeRef<RDTextElement>(std::move(run.text), std::move(run.look));
    element->Measure();
    width += isTab ? kTabWidth : element->SegmentWidth(0, element->GetLastBoundary());
    paragraph->AddElement(element);
  }
  // A single run, or blanks alone, make no text: they only give the line its height.
  if (count < 2 || isBlank) {
    line.fallbackHeight = line.ascent + line.descent;
    line.fallbackBaseline = line.ascent;
    line.ascent = line.descent = 0;
    return 0;
  }
  auto text = std::make_unique<RDTextObject>(&section);
  text->AddParagraph(std::move(paragraph));
  text->simpleText = text->IsSinglePlainRun();
  const int32_t height = line.ascent - leading + line.descent;  // without the room between lines
  text->SetRect({0, y, int32_t(std::min<int64_t>(width, kLongestDesignLength)), y + height});
  section.AddObject(std::move(text));
  return 0;
}

}  // namespace vr
