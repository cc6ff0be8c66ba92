// Pages as parts of an RTF document.
//
//   {\rtf1 fonts colours paper          GetHead
//   \pard {\shp ...} ... \par           one paragraph for each sheet, at which its shapes are anchored
//   \sect                               between two sheets
//   \sectd paper                        before one that is larger or smaller than the last
//   }
//
// Each text is a box of its own at its place, whose lines can be edited, and so is each picture. Borders and
// backgrounds are shapes.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "plugins/export/common/pages/picture_file.h"
#include "plugins/export/common/pages/typed_runs.h"

namespace vr {

inline constexpr std::string_view kRtfEnd = "}\n";

class RtfPages {
 public:
  void Write(const PageContent&, std::string& to);
  // The beginning of the document, with the fonts and colours of all pages written so far.
  std::string GetHead(std::string_view title) const;

 private:
  struct Line;
  struct Room;

  void writeSheet(const PageSheet&);
  void writeShapes(const std::vector<DrawnShape>&);
  void writeObject(const PageObject&);
  void writePicture(const PageObject&, const std::string& file);
  void writeText(const PageObject&);
  Room roomBeside(const std::vector<Line>&, const Rect& box, const PageObject&) const;
  void writeLine(const Line&, const Rect& box, std::string_view link);
  void writeGap(const TypedRun& left, const TypedRun& right);
  void writeRun(const TypedRun&, int64_t roomBehind);
  void writeWideBlank(int32_t wider);
  void beginLook(const TypedRun&);  // Opens a group.

  void fillBox(const Rect&, Color);
  void writeBorder(int32_t border, const Rect&, bool openTop, bool openBottom);
  void writeFrame(const PageBorder&, const Rect& middleOfLine, int32_t lineWidth, Color background);
  void writeEdge(const PageFrame::Side&, const Rect& band, bool isUpright, Color);
  void writeDashes(const PageFrame::Side&, const Rect& line, Color);

  // Answers the part of the place that lies on the sheet. For a text box, `text` is its place without the
  // room beside the text: its middle decides on which sheet the box stands.
  Rect beginShape(int type, Rect, const std::optional<Rect>& text = {});
  void property(std::string_view name, int64_t value);
  void property(std::string_view name, std::string_view value);
  void writeTextBoxLook();  // neither lines nor margins
  void lineProperties(int32_t width, Color);
  void endShape();  // Takes the shape back if another sheet has it.
  size_t numberOf(Color);

  FontTable fonts_;
  // Each page has its own copy of a letterhead, so none is finer than printers show.
  PictureFiles files_{300};
  std::vector<Color> colours_;
  Size paper_, lastPaper_;  // of the first sheet, and of the one that was written last
  Point margin_;
  bool any_ = false;  // A sheet has been written.

  // ---- Of the page that is written
  const PageContent* page_ = nullptr;
  std::string* to_ = nullptr;
  std::string pictures_;   // of its current sheet
  int32_t sheetLeft_ = 0;  // where its current sheet begins
  int32_t paperEnd_ = 0;   // the right edge of its last sheet
  struct {
    int32_t first, end;
  } shown_{};              // the part of the page's width that its current sheet shows
  int shapes_ = 0;         // of all pages so far: each lies above those before it
  size_t shapeStart_ = 0;  // of the last one, in the text
  bool isOnSheet_ = true;  // whether the last one belongs to the current sheet
};

std::string rtfText(std::string_view);  // Everything but ASCII letters is written by its number.

}  // namespace vr
