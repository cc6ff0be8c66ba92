// A piece of a paragraph in one font and colour. Lengths are twips, by the font's own table of advances:
// lines break alike for every device.
//
// The text is cut into segments, between which a line may end. Boundary 0 is the start of the text, boundary
// i the end of segment i:
//
//   "to be\t\r"    0 to 1 " " 2 be 3 \t 4 \r 5
//
// A run of text is shared by the design and by all formatted copies, so its text never changes.
#pragma once
#include <optional>
#include <vector>

#include "framework/base/pool.h"
#include "framework/base/ref.h"
#include "platform/draw/line_breaks.h"
#include "report/formats/font_colour.h"

namespace vr {

class RDSection;

struct TextBoundary {
  int64_t width = 0;                     // from the start of the text; each segment is rounded by itself
  uint32_t offset = 0;                   // bytes
  uint32_t gaps = 0;                     // segments of spaces up to here
  SegmentKind kind = SegmentKind::Word;  // The kind of the segment that ends here.
};

class RDParagraphElement : public QMObjectWithDependencies, public RefCounted {
 public:
  virtual bool IsTextElement() const { return false; }
  virtual bool IsFieldElement() const { return false; }
  virtual bool IsFieldValueText() const { return false; }

  // A field has the text that the design view last showed.
  const std::string& GetText() const { return text_; }
  virtual int32_t GetTextLength() const;  // characters
  const RDFontColour& GetFontColour() const { return look_; }
  void SetFont(const RDFontColour&);
  void SetFont(LogicalFont*);
  void SetColour(Color colour) { look_.SetColour(colour); }
  const FontMetrics& GetFontMetrics() const;
  int32_t GetCharacterSpacing() const { return characterSpacing_; }  // the width of every character, or 0
  void SetCharacterSpacing(int32_t);
  bool emptyValueLine = false;  // Set for an empty value: a line with nothing else takes no height.

  virtual void GetUsedFields(FieldCollector&, FieldWalk) const;  // Also called NotifyFormulas.
  virtual ErrorCode RebindField(RDSection& target) { return 0; }

  // ---- Segments. Measure analyses too, if need be; all that follows needs it.
  virtual ErrorCode Analyse();
  void Measure();
  void ResetMeasures() { measured_ = false; }
  void ResetAnalysis();

  uint32_t GetLastBoundary() const { return uint32_t(boundaries_.size() - 1); }
  const TextBoundary& GetBoundary(uint32_t i) const { return boundaries_[i]; }
  // The boundary behind the next tab or before the next line break, else the last one. Also called
  // FindTabAfter and FindHardBreak.
  uint32_t FindRunEnd(uint32_t from) const;
  bool HasTabsOrBreaks() const { return !stops_.empty(); }
  int64_t SegmentWidth(uint32_t from, uint32_t to) const {
    return boundaries_[to].width - boundaries_[from].width;
  }

  // ---- Within a segment, by bytes
  int64_t TextWidth(uint32_t from, uint32_t to) const;
  // Answers where the part that fits ends. It has one character at least.
  uint32_t FitFromStart(uint32_t from, uint32_t to, int64_t limit) const;
  // Answers where the rest that fits starts.
  uint32_t FitFromEnd(uint32_t from, uint32_t to, int64_t limit) const;
  // With a character spacing: the advances that put each character in the middle of its cell, one for each
  // byte. Answers how far the first one is from the edge of its own.
  int32_t ComputePositions(uint32_t from, uint32_t to, std::vector<int32_t>& advances) const;
  bool HasFixedPitch() const { return characterSpacing_ > 0; }

  // ---- Stored forms (paragraph_stream.cpp)
  virtual ErrorCode LoadTSLV(QMTSLVStream&) = 0;  // Reads all that follows the header of its record.
  ErrorCode SerializeEx(QMArchive&) override;     // reads the older form
  virtual ErrorCode StoreToArchive(QMArchive&) const = 0;
  virtual ErrorCode LoadFromArchive(QMArchive&, RDSection& target) = 0;

 protected:
  RDParagraphElement() = default;
  RDParagraphElement(std::string text, RDFontColour look) : look_(std::move(look)), text_(std::move(text)) {}
  void takeAsOneSegment(std::string text);

  ErrorCode saveLook(QMTSLVStream&);
  ErrorCode loadLook(QMTSLVStream&);

  RDFontColour look_;
  std::string text_;
  int32_t characterSpacing_ = 0;

 private:
  int64_t characterWidth(char32_t) const;

  std::vector<TextBoundary> boundaries_;  // Empty until the text is analysed.
  std::vector<uint32_t> stops_;           // the segments that are tabs or line breaks
  bool measured_ = false;
};

class RDTextElement : public RDParagraphElement, public Pooled<RDTextElement> {
 public:
  static constexpr uint16_t kTag = 194, kEndTag = 195;
  static constexpr size_t kLongestRun = 32766;  // bytes; the editor gives longer ones in pieces

  RDTextElement() = default;
  RDTextElement(std::string text, LogicalFont* font, Color colour)
      : RDParagraphElement(std::move(text), RDFontColour(font, colour)) {}
  RDTextElement(std::string text, RDFontColour look) : RDParagraphElement(std::move(text), std::move(look)) {}
  Ref<RDTextElement> Clone() const { return makeRef<RDTextElement>(*this); }

  bool IsTextElement() const override { return true; }
  bool IsFieldValueText() const override { return fieldValue; }
  bool fieldValue = false;  // made from the value of a field

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&) override;
  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode StoreToArchive(QMArchive&) const override;
  ErrorCode LoadFromArchive(QMArchive&, RDSection& target) override;
};

}  // namespace vr
