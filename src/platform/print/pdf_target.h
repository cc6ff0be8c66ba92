// The pages of a PDF as something to draw on. A page's operators count in the device's units, y downwards, so
// that the numbers in the file are those of the drawing.
#pragma once
#include <set>
#include <string>

#include "platform/draw/target.h"
#include "platform/print/pdf_picture.h"
#include "platform/print/pdf_writer.h"

namespace vr {

class PdfTarget final : public DrawTarget {
 public:
  PdfTarget(PdfWriter& to, const DeviceInfo& device);
  void beginPage();
  void endPage();
  void discardPage() { open_ = false; }
  // A click on the place opens the address. Call it before endPage.
  void link(const Rect& place, std::string_view address);

  const DeviceInfo& device() const override { return device_; }
  void setClip(const Clip*) override;
  void fill(const Path&, const Fill&) override;
  void stroke(const Path&, const Stroke&) override;
  void text(const GlyphRun&) override;
  void picture(const Bitmap&, Rect from, const Transform& to, uint32_t operation) override;

 private:
  // What operators have set since the clip was written.
  struct State {
    Color fill{}, stroke{};
    int pattern = 0;  // its object; 0: fills are solid
    std::string_view blend = "Normal";
    double width = 1;
    int end = 0, join = 0;
    std::string dashes = "[]0 d ";
    const PdfFont* font = nullptr;
    double fontSize = 0;
    bool bold = false;
  };

  bool ready(bool forText = false);        // Prepares for drawing. Answers false where nothing would show.
  void use(const char* kind, int object);  // writes the name by which operators call an object
  void number(double value, int decimals = 1) {
    appendNumber(content_, value, decimals);
    content_ += ' ';
  }
  void numbers(double x, double y) {
    number(x);
    number(y);
  }
  void matrix(const Transform&);
  void outline(const Path&);
  void setFill(Color);
  void setStroke(Color, double width);
  void setLine(const Stroke&);
  void setBlend(std::string_view mode);
  void setPattern(const Fill&);
  void drawHatch(const Path&, const Fill&);
  bool isHidden(const GlyphRun&) const;
  void setFont(const PdfFont&, const GlyphRun&);
  void placeText(const GlyphRun&);

  PdfWriter& to_;
  DeviceInfo device_;
  double point_;  // a device unit in points
  bool open_ = false;
  // The page's operators; the same while endPage writes what precedes them; the page's links.
  std::string content_, body_, links_;
  std::set<std::pair<std::string_view, int>> used_;  // kinds and numbers of the objects that the page calls
  State state_;
  std::optional<Clip> clip_;
  bool clipWritten_ = false, blended_ = false;  // blended_: the colours below count somewhere on the page
  bool inText_ = false, upright_ = false;       // between BT and ET; the last text there was upright
  PointF line_;  // where the upright text's line begins
};

}  // namespace vr
