// With any width, indent, tab and text, breaking ends, loses nothing, and gives the same lines in steps as at
// once; and the lines can be drawn. The input is a format, then a byte for each piece of the text.
#include <fuzzer/FuzzedDataProvider.h>

#include "framework/draw/font_manager.h"
#include "framework/print/printer.h"
#include "report/text/paragraph.h"

using namespace vr;

namespace {

// The last piece is the first byte of a two-byte UTF-8 character without its second, so broken
// text is tried as well.
constexpr const char* kPieces[] = {"a", "word", " ",  "\t",     "\r",     "\n",
                                   ".", "é",    "王", "\u00A0", "\u008D", "\xC3"};
constexpr size_t kMostPieces = 200;

// The trap stops the run in builds without assertions too.
void require(bool holds) {
  if (!holds) __builtin_trap();
}

// Either any 32-bit value, negative and extreme ones included, or one from -500 to 3000, where
// breaking has more ordinary work to do.
int32_t anyLength(FuzzedDataProvider& input) {
  return input.ConsumeBool() ? input.ConsumeIntegral<int32_t>() : input.ConsumeIntegralInRange(-500, 3000);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  // Both are kept from input to input. The font manager holds a pointer to the printer, so the
  // printer must be made first.
  static UnPrinter printer;
  static FontManager fonts(&printer);
  FuzzedDataProvider input(data, size);
  const int32_t width = anyLength(input);
  // Braces evaluate their values from left to right, so the same input always gives the same
  // format.
  ParagraphFormat format{anyLength(input), anyLength(input),
                         anyLength(input), input.ConsumeIntegralInRange(0, 5),
                         anyLength(input), VRLineSpacingType(input.ConsumeBool())};
  for (int tabs = input.ConsumeIntegralInRange(0, 3); tabs; --tabs)
    format.AddTabStop({anyLength(input), TabAlignment(input.ConsumeIntegralInRange(0, 6))});

  RDParagraph atOnce(nullptr, format), inSteps(nullptr, format);
  std::string text;
  for (size_t count = 0; count < kMostPieces; ++count) {
    // Used-up input gives the lowest value of a range, here piece 0, so this flag has to close the
    // last run.
    const bool last = !input.remaining_bytes() || count + 1 == kMostPieces;
    // The range goes one beyond the table: 0 to 11 add a piece, 12 ends the run.
    const size_t piece = input.ConsumeIntegralInRange<size_t>(0, std::size(kPieces));
    if (piece < std::size(kPieces) && !last) {
      text += kPieces[piece];
      continue;
    }
    LogicalFont* font = fonts.GetFont({.face = "Arial", .size = input.ConsumeBool() ? 200 : 400});
    // The exchange leaves the text empty for the next run. Two ends in a row therefore give a run
    // without text.
    auto run = makeRef<RDTextElement>(std::exchange(text, {}), font, Color{});
    run->SetCharacterSpacing(input.ConsumeBool() ? anyLength(input) : 0);
    run->emptyValueLine = run->GetText().empty();
    atOnce.AddElement(run);
    inSteps.AddElement(run);
    if (last) break;
  }

  require(atOnce.BreakIntoLines({width}));
  const uint32_t lines = atOnce.GetLineCount();
  // The start of the line behind the last one is the end of the text, which shows that nothing was
  // lost.
  require(atOnce.GetLineStart(0).start == TextPlace{} && atOnce.IsAtEnd(atOnce.GetLineStart(lines).start));
  // The height grows as 1, 301, 601, until everything is broken. Before that there may be fewer
  // lines than at once, but not more.
  for (int32_t height = 1; !inSteps.BreakIntoLines({width, height, false}); height += 300)
    require(inSteps.GetLineCount() <= lines);
  if (inSteps.GetLineCount() > 1) {  // else it was kept on one line
    require(inSteps.GetLineCount() == lines);
    for (uint32_t i = 0; i < lines; ++i) {
      require(atOnce.GetLineStart(i).start <= atOnce.GetLineStart(i + 1).start);
      require(inSteps.GetLineStart(i).start == atOnce.GetLineStart(i).start);
    }
  }

  CDC screen = CDC::forMeasuring();
  QMDrawContext context(screen);
  atOnce.DrawLines(context, {0, 0, width, INT32_MAX});
  return 0;
}
