/*
 * Turns records of a page's header and of a report's design into lists that other records refer to
 * by position. ReadRecord picks a reader by the tag, and the reader takes its fields from the
 * shared stream in_ in the order they are stored. Texts arrive in pieces: a design sets the
 * pointer text, then paragraphs, tab stops, lines and runs each join the last entry of the level
 * above. A reader returns the first error it meets, otherwise 0.
 */
#include "output/content/page_tables.h"

namespace vr {

// The table maps ranges of tags to readers; a reader that serves several tags uses the tag to tell
// them apart. Tag 40 falls between 38 and 45 and goes to readDesign. The ranges do not overlap, so
// their order has no meaning.
ErrorCode PageTables::ReadRecord(uint16_t tag) {
  static constexpr struct {
    uint16_t first, last;  // their tags
    ErrorCode (PageTables::*read)(uint16_t tag);
  } kKinds[] = {
      {7, 7, &PageTables::beginDesigns},       {13, 13, &PageTables::readFont},
      {14, 14, &PageTables::readObjectFormat}, {15, 15, &PageTables::readBorder},
      {16, 16, &PageTables::beginFieldFormat}, {21, 21, &PageTables::readIndents},
      {26, 28, &PageTables::readDesign},       {29, 29, &PageTables::endText},
      {30, 30, &PageTables::readParagraph},    {32, 32, &PageTables::readLine},
      {34, 34, &PageTables::readTabStop},      {35, 37, &PageTables::readRun},
      {38, 45, &PageTables::readDesign},       {76, 76, &PageTables::readGroup},
      {78, 78, &PageTables::readDesign},       {82, 82, &PageTables::readReportOptions},
      {84, 84, &PageTables::readDesign},       {87, 87, &PageTables::readGridLine},
      {91, 91, &PageTables::readSectionName},
  };
  for (auto& kind : kKinds)
    if (tag >= kind.first && tag <= kind.last) return (this->*kind.read)(tag);
  return 0;
}

// ---- The tables of the header

ErrorCode PageTables::readFont(uint16_t) {
  PageFont font;
  std::string secondName;
  // Read picks the stored form of a field by its C++ type. So even values that are dropped need a
  // variable of the right type, or the fields behind them would be read from the wrong place.
  uint32_t mask = 0, reserved = 0, effects = 0, weight = 0;
  int32_t height = 0;
  if (auto e = in_.Read(mask, font.face, secondName, font.charSet, font.pitchAndFamily, reserved, font.size,
                        height, effects, weight, font.colour))
    return e;
  font.italic = effects & CFE_ITALIC;
  font.underline = effects & CFE_UNDERLINE;
  font.strikeout = effects & CFE_STRIKEOUT;
  // Capped before the cast, which would cut off the high bits: 65936 would become 400.
  font.weight = uint16_t(std::min<uint32_t>(weight, 1000));
  // Has to come before the move below, which may leave the font without its face.
  fonts.Add(font);
  page_.fonts.push_back(std::move(font));
  return 0;
}

ErrorCode PageTables::readReportOptions(uint16_t) {
  uint8_t hasGroupTree = 0;
  if (auto e = in_.Read(hasGroupTree)) return e;
  return in_.ReadShort(page_.startingZoom);
}

ErrorCode PageTables::readGridLine(uint16_t) {
  GridLineOnPage line;
  if (auto e = in_.Read(line.style, line.colour)) return e;
  gridLines.push_back(line);
  return 0;
}

ErrorCode PageTables::readObjectFormat(uint16_t) {
  enum : uint8_t { OpensAtPageBreak = 2 };
  uint8_t flags = 0;
  uint16_t alignment = 0;
  ObjectFormatOnPage format;
  if (auto e = in_.Read(flags, alignment, format.rotation)) return e;
  format.opensAtPageBreak = flags & OpensAtPageBreak;
  format.alignment = alignment;
  formats.push_back(format);
  return 0;
}

ErrorCode PageTables::readBorder(uint16_t) {
  enum : uint8_t { DropShadow = 4, KeepsGap = 8 };
  PageBorder border;
  uint16_t left = 0, right = 0, top = 0, bottom = 0, fillStyle = 0, placement = 0;
  uint8_t flags = 0;
  int32_t width = 0;  // of gaps and lines, which follow from the line's
  // Five widths stand in a row before the corner. They share one variable, as they are read just
  // to get past them.
  if (auto e = in_.Read(left, right, top, bottom, flags, border.colour, border.background, border.lineWidth,
                        fillStyle, placement, width, width, width, width, width, border.corner))
    return e;
  border.left = left;
  border.right = right;
  border.top = top;
  border.bottom = bottom;
  border.fillStyle = fillStyle;
  border.placement = placement;
  border.dropShadow = flags & DropShadow;
  border.keepsGap = flags & KeepsGap;
  page_.borders.push_back(border);
  return 0;
}

ErrorCode PageTables::beginFieldFormat(uint16_t) {
  // Added at once with zeros, so the list keeps one entry for each field format even if no indents
  // follow.
  indents.emplace_back();
  return 0;
}
ErrorCode PageTables::readIndents(uint16_t) {
  // Indents fill the entry of the field format before them. Without one they have no owner and are
  // skipped.
  if (indents.empty()) return 0;
  int32_t zero = 0;
  IndentsOnPage& last = indents.back();
  if (auto e = in_.Read(zero, last.left, last.right)) return e;
  // Read in the long form, because a hanging first line is negative.
  return in_.ReadLong(last.firstLine);
}

ErrorCode PageTables::readGroup(uint16_t) {
  uint16_t levels = 0;
  PageGroup group;
  if (auto e = in_.Read(levels)) return e;
  for (; levels; --levels) {
    // Signed because Read takes an int32_t as compact but a uint32_t as a full DWord.
    int32_t number = 0;
    if (auto e = in_.Read(number)) return e;
    group.path.push_back(uint32_t(number));
  }
  if (auto e = in_.Read(group.name)) return e;
  page_.groups.push_back(std::move(group));
  return 0;
}

ErrorCode PageTables::readSectionName(uint16_t) {
  // The name is read in place, so an entry stays behind even when the read fails.
  return in_.Read(sectionNames.emplace_back());
}

// ---- Objects as they are designed

ErrorCode PageTables::beginDesigns(uint16_t) {
  // Points into designs, so it must not outlive the entries cleared below.
  text = nullptr;
  designs.clear();
  return 0;
}

ErrorCode PageTables::readDesign(uint16_t tag) {
  DesignOnPage design{.kind = tag};
  Point at;
  Size size;
  if (auto e = in_.Read(at, size, design.insets)) return e;
  design.rect = rectOnPage(at, size);
  uint8_t byte = 0;
  uint16_t type = 0;
  ErrorCode failure = 0;
  switch (tag) {
    case DesignOnPage::Field: failure = in_.Read(design.field, type, byte, byte, design.name); break;
    case DesignOnPage::Blob:
    case DesignOnPage::Subreport: failure = in_.Read(design.field, byte, design.name); break;
    case DesignOnPage::Text:
    case DesignOnPage::TextWithFields:
    case DesignOnPage::Chart:
    case DesignOnPage::Map: failure = in_.Read(byte, byte, design.name); break;
    case DesignOnPage::Grid:
    case DesignOnPage::Line:
    case DesignOnPage::Box: break;
    default: failure = in_.Read(byte, design.name);
  }
  if (failure) return failure;
  design.valueType = type;
  designs.push_back(std::move(design));
  // Taken after push_back, which may move all designs and leave an older pointer dangling. It is
  // null for other kinds, so the lines of a text with fields are passed over.
  text = tag == DesignOnPage::Text ? &designs.back().text : nullptr;
  return 0;
}

// ---- Lines of text

ErrorCode PageTables::readParagraph(uint16_t) {
  if (!text) return 0;
  ParagraphOnPage paragraph;
  uint16_t alignment = 0, spacingType = 0;
  int32_t spacing = 0, firstLine = 0;
  if (auto e = in_.Read(alignment, firstLine, paragraph.leftIndent, paragraph.rightIndent, spacingType))
    return e;
  // Not kept, but it has to be read, as the long form of the first line stands behind it.
  if (auto e = in_.ReadLong(spacing)) return e;
  // The compact form has no negative numbers, so a hanging first line stands at the end.
  if (in_.BytesLeftInRecord())
    if (auto e = in_.ReadLong(firstLine)) return e;
  paragraph.alignment = alignment;
  paragraph.firstLineIndent = firstLine;
  text->push_back(std::move(paragraph));
  return 0;
}
ErrorCode PageTables::readTabStop(uint16_t) {
  if (!text || text->empty()) return 0;
  TabStopOnPage stop;
  uint16_t alignment = 0;
  if (auto e = in_.Read(stop.position, alignment)) return e;
  stop.alignment = alignment;
  text->back().tabStops.push_back(stop);
  return 0;
}
ErrorCode PageTables::readLine(uint16_t) {
  if (!text || text->empty()) return 0;
  return in_.Read(text->back().lines.emplace_back().baseline);
}
ErrorCode PageTables::readRun(uint16_t tag) {
  enum : uint16_t { Text = 35, Tab = 36 };
  // A run needs a line, and a line needs a paragraph. Pieces that come without them are dropped.
  if (!text || text->empty() || text->back().lines.empty()) return 0;
  RunOnPage run;
  if (auto e = in_.Read(run.font)) return e;
  if (tag == Text)
    if (auto e = in_.Read(run.text, run.cellWidth)) return e;
  if (!text->back().direction) {
    text->back().direction = directionOf(run.text);
    DropDirectionMark(run.text);
  }
  // A stored run without text stands for a tab. So an empty text is not stored, not even one that
  // held just a direction mark until now.
  if (!run.text.empty() || tag == Tab) text->back().lines.back().runs.push_back(std::move(run));
  return 0;
}
ErrorCode PageTables::endText(uint16_t) {
  text = nullptr;
  return 0;
}

}  // namespace vr
