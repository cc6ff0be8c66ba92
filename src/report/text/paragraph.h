// Runs of text and fields, the format that they share, and the lines that they were broken into. Lengths are
// twips.
//
// What is formatted for a record is a paragraph too: it has the design's format, shares its runs of text, and
// has runs of its own for the values. Where there are no fields it shares the lines as well.
#pragma once
#include <memory>
#include <optional>

#include "model/enums.h"
#include "report/text/line_record.h"
#include "report/text/paragraph_element.h"

namespace vr {

class CDC;
class FontManager;
class QMDrawContext;
class QMRotation;
class RDFieldElement;
class RDReportObject;

enum class TabAlignment : int32_t { Default, Left, Centre, Right, Decimal = 5 };  // as stored in reports

struct RDTabStop {
  int32_t position = 0;  // from the left edge of the object
  TabAlignment alignment = TabAlignment::Left;
  bool operator==(const RDTabStop&) const = default;
};

enum class Indent : int32_t { FirstLine, Left, Right };

struct ParagraphFormat {
  static constexpr int32_t kSingleSpacing = 0x10000;

  int32_t leftIndent = 0, rightIndent = 0;
  int32_t firstLineIndent = 0;  // added to the left one, also behind each line break
  int32_t alignment = vrDefaultAlign;
  int32_t lineSpacing = kSingleSpacing;  // a 16.16 factor (0: single), or the exact height of a line
  VRLineSpacingType lineSpacingType = vrMultipleSpacing;
  std::vector<RDTabStop> tabStops;  // ascending

  bool operator==(const ParagraphFormat&) const = default;
  int32_t& indent(Indent);
  int32_t indent(Indent which) const { return const_cast<ParagraphFormat&>(*this).indent(which); }
  void AddTabStop(RDTabStop);  // Inserts it before those at the same position.
  // Behind all stops it answers the last one; null if there is none.
  const RDTabStop* FindTabStopAfter(int64_t x) const;
  // Behind all stops it answers a default one, of which there is one every quarter inch.
  RDTabStop GetNextTabStop(int64_t x, int64_t limit) const;
};

// Lines by their numbers from 0, up to but without the limit. A limit of 0 means all to the end.
struct LineRange {
  uint32_t first = 0, limit = 0;
};

// What replaces the text's own when lines are drawn.
struct TextDrawing {
  LineRange lines = {};
  std::optional<int32_t> alignment = {};
  std::optional<Color> colour = {};
};

// A stream that takes formatted lines derives from this too.
class PageFontTable {
 public:
  virtual int16_t LookupObjectIndex(const RDFontColourInstance&) = 0;

 protected:
  ~PageFontTable() = default;
};

class RDParagraph : public QMObject, public Pooled<RDParagraph> {
 public:
  explicit RDParagraph(RDReportObject* owner = nullptr, ParagraphFormat = {});
  RDParagraph(const RDParagraph&) = delete;
  // Makes a paragraph with the same runs, and the same lines for the same room. Only for a paragraph without
  // fields.
  std::unique_ptr<RDParagraph> Share() const;

  RDReportObject* GetOwner() const { return owner_; }  // a text object, or the field object of a value
  void SetOwner(RDReportObject*);                      // a text object owns the fields too
  RDReportDefinition* GetReportDefinition() const;
  FontManager* GetFontManager() const;

  const ParagraphFormat& GetFormat() const { return format_; }
  ParagraphFormat& EditFormat();  // Use the answer for one change. The lines are discarded.

  // ---- Elements
  const std::vector<Ref<RDParagraphElement>>& GetElements() const { return elements_; }
  RDParagraphElement& GetElement(size_t index) const { return *elements_[index]; }
  void AddElement(Ref<RDParagraphElement>);
  void RemoveFieldElement(size_t index);  // the last element leaves an empty run in its font
  // Joins neighbouring runs that look the same, as the editor does. Call it after a change of looks.
  void JoinEqualRuns();
  std::vector<Ref<RDParagraphElement>> TakeElements();
  bool HasFieldElements() const;
  int32_t GetTextLength() const;  // characters; a field counts as two
  ErrorCode RebindFields(RDSection& target);

  // ---- Lines (line_breaker.cpp)
  // Makes lines until they reach the room's height. Called again with more height it goes on from there, with
  // another width it begins again. Answers whether the end of the paragraph was reached.
  bool BreakIntoLines(LineRoom);
  void DiscardLines();
  void InvalidateLines();     // Call it after a change of fonts or of the printer.
  void InvalidateAnalysis();  // Also has the texts cut into segments again. Nobody calls it.

  const LineList* GetLines() const { return lines_.get(); }  // null before it is broken
  uint32_t GetLineCount() const { return lines_ ? uint32_t(lines_->records.size() - 1) : 0; }
  const RDLineRecord& GetLineStart(uint32_t line) const { return lines_->records[line]; }
  bool IsLineSuppressed(uint32_t line) const { return GetLineStart(line).suppressed; }
  bool StartsAfterBreak(uint32_t line) const { return GetLineStart(line).startsAfterBreak; }
  uint32_t GetLineSplit(uint32_t line) const { return GetLineStart(line).splitLength; }
  int32_t GetSpaceExtra(uint32_t line) const { return GetLineStart(line + 1).spaceExtra; }
  int32_t GetLineAscent(uint32_t line) const;
  // Tops, extents and the height include the line spacing.
  int32_t GetLineTop(uint32_t line) const;
  Size GetSpacedLineExtent(uint32_t line) const;                    // The line's right edge and its bottom.
  int32_t GetHeight() const { return GetLineTop(GetLineCount()); }  // Also called ApplyLineSpacing.
  int32_t GetMaxLineWidth() const;
  bool IsAtEnd(TextPlace) const;

  // ---- Showing them (line_drawing.cpp). The first line of the range stands at the top of the box.
  void DrawLines(QMDrawContext&, const Rect& box, const TextDrawing& = {},
                 const QMRotation* frame = nullptr) const;
  // Writes records 30 to 37 into a stream that is a PageFontTable. `last` tells whether the paragraph ends in
  // these lines.
  ErrorCode SaveFormattedLines(QMTSLVStream&, bool& last, int32_t yOffset, LineRange = {},
                               std::optional<int32_t> alignment = {}) const;

  // ---- Stored forms (paragraph_stream.cpp)
  ErrorCode CheckCounts() const;  // Answers error::notSupported if a count does not fit its stored word.
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&, RDReportObject* owner);
  static ErrorCode CreateFromStream(QMTSLVStream&, RDReportObject* owner, std::unique_ptr<RDParagraph>&);
  ErrorCode SerializeEx(QMArchive&) override;  // reads the older form
  ErrorCode StoreToArchive(QMArchive&) const;
  ErrorCode LoadFromArchive(QMArchive&, RDSection& target);

 private:
  struct LastLines {
    LineRoom room;
    std::shared_ptr<LineList> lines;
  };
  void adopt(RDParagraphElement&);
  void prepareElements();

  RDReportObject* owner_;
  ParagraphFormat format_;
  std::vector<Ref<RDParagraphElement>> elements_;
  std::shared_ptr<LineList> lines_;  // copied before they are continued, if others have them too
  // Common to all paragraphs that share the elements and the format.
  mutable std::shared_ptr<LastLines> lastLines_;
};

// The L-shaped marks that show a field's box in the design view, at the corners that lie within the bounds.
// Both are in the units of the device.
void drawFieldMarks(CDC&, const Rect& box, const Rect& bounds, Color);

// Makes the classes of texts known to archives and the clipboard. Called once, at start.
void registerTextClasses();

}  // namespace vr
