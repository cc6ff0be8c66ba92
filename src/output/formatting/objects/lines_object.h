// What fields and texts share: lines in a box, which may grow, and which a page break cuts between two lines.
//
// Every piece has the object's insets on all four sides. A piece that is cut between lines counts only these
// as printed, so the next one is the design's box less those lines, or as high as the rest needs. Once all
// lines are printed, what is left of the box goes on by itself.
//
// A text that neither grows nor goes on, and has no room, ends in "…".
//
// Turned text is never cut. It grows downwards too, which makes its lines longer and fewer; only when that is
// not enough does it grow wider.
#pragma once
#include <functional>

#include "output/formatting/objects/formatted_object.h"
#include "report/text/paragraph_array.h"

namespace vr {

// The row and the column of a grid in which an object stands.
struct CellPlace {
  uint16_t row = 0, column = 0;
};

class PFFormattedLinesObject : public PFFormattedObject {
 public:
  ErrorCode Split(bool& kept, SplitRequest&) override;
  void DrawContent(QMDrawContext&, const Rect& clip, Point offset) override;
  bool FindText(const TextSearch&, int32_t& position) const override;
  ErrorCode Save(PageContentWriter& stream, Point offset) final { return saveShown(stream, offset, {}); }
  ErrorCode SaveInCell(PageContentWriter& stream, CellPlace cell, Point offset) {
    return saveShown(stream, offset, cell);
  }

  const RDParagraphArray* GetParagraphs() const { return paragraphs_.get(); }
  // The lines of the paragraphs that this piece shows. The range may be empty.
  LineRange GetShownLines() const { return shown_; }
  int32_t GetLinesHeight(uint32_t from, uint32_t limit) const;
  virtual ErrorCode Relayout(Size);  // Called when a grid fits it into a heading.

 protected:
  using PFFormattedObject::PFFormattedObject;

  bool isRotated() const;
  virtual bool canGrow() const;
  virtual uint32_t mostLines() const { return 0; }  // of a text that grows; 0 means no limit
  Size textRoom() const;                            // inside the insets
  int32_t verticalInsets() const;
  Rect textRect(Point offset) const;
  int32_t roomOnPage(const FormatRequest&) const;  // for its lines

  // ---- The steps of Format
  bool takeUp(const PFSplitState*);  // Answers false if only its box goes on.
  void layOutParagraphs();
  // Finds the size that shows all lines of a turned text that can grow; other objects stay as they are.
  // `layOut` makes the lines anew for the size that the object has then.
  void growIfTurned(const FormatRequest&, const std::function<void()>& layOut);
  void continueIfTooHigh(const FormatRequest&);

  // Moves the object's edges in to the widest line. The lines stay where they are.
  void narrowToLines();

  // ---- The lines of this piece; the base's are those of the paragraphs
  virtual uint32_t countLines() const { return shown_.limit - shown_.first; }
  virtual int32_t heightOfLines(uint32_t count) const;
  virtual void keepLines(uint32_t count) { shown_.limit = shown_.first + count; }
  virtual void describeRest(PFSplitState&) const;  // Notes the lines that follow those that it keeps.

  // ---- Pages
  virtual ErrorCode save(PageContentWriter&, Point offset, std::optional<CellPlace>) const = 0;
  static void registerFontsOf(const RDParagraphArray&, PageContentWriter&);
  ErrorCode saveLineNumbers(PageContentWriter&) const;
  static ErrorCode saveCellPlace(PageContentWriter&, std::optional<CellPlace>);
  // Writes the lines with their end mark.
  ErrorCode saveLines(PageContentWriter&, bool inCell, int endLengthSize) const;

  Ref<RDParagraphArray> paragraphs_;
  Ref<RDParagraphArray> whole_;       // null, but where those end in "…" for want of room
  std::optional<int32_t> alignment_;  // in place of the paragraphs' own

 private:
  ErrorCode saveShown(PageContentWriter&, Point offset, std::optional<CellPlace>);
  uint32_t linesThatFit(int32_t room) const;
  bool markEndAfter(uint32_t count);
  PFSplitState rest() const;
  void leaveRest(const SplitRequest&);

  LineRange shown_;
  uint32_t endLine_ = 0;  // behind the last one that any piece shows
};

}  // namespace vr
