// A push button with a picture. Its text in the template says what it shows:
//
//   letters ; name of the picture [; label]        "IZ;FFNEWFORMULA"    "ILP1,16,15,0;LINEWIDTH1;&Thin"
//
//   I, M   the colour of the picture's top left pixel is transparent; or it is not
//   Z      the button takes the size of what it shows
//   P      four or five numbers follow: an ImageStrip
//   T B L R N W C F O A X U D S: see Flag
//
// Every dialog of the framework makes such an object for such a button: `control<QMImageButton>(id)`.
#pragma once
#include <optional>

#include "framework/controls/button_face.h"
#include "platform/window/controls.h"

namespace vr {

class QMImageButton : public CButton {
 public:
  enum Flag : uint32_t {
    StandardEdge = 1,
    FlatEdge = 2,
    EdgeMask = 0xF,
    ImageAbove = 0x10,  // T; without one of these four the label is not shown
    ImageBelow = 0x20,  // B
    ImageLeft = 0x40,   // L
    ImageRight = 0x80,  // R
    NoShift = 0x100,    // Picture and label stay where they are while it is pressed.
    NoFocusRect = 0x200,
    KeepSize = 0x400,            // Z clears it.
    Spare = 0x800,               // S has no effect.
    NoEdge = 0x4000,             // N
    WideFace = 0x8000,           // W: 2 pixels more on every side
    InsetEdge = 0x10000,         // C: without corners
    NoFill = 0x20000,            // F
    Framed = 0x40000,            // O: 1 pixel more on every side
    OwnClicks = 0x80000,         // A: the class handles the left button and Space
    OneLook = 0x100000,          // X: never pressed, disabled or focused
    FaceHugsImage = 0x200000,    // U
    LabelKeepsSpaces = 0x400000  // D
  };
  // Within the window.
  struct Places {
    Rect window, face, focus, image, label;
  };

  // Flags without an edge are replaced by those that suit the window's style. Without colours the button has
  // the system's.
  explicit QMImageButton(uint32_t flags = StandardEdge | KeepSize, const ButtonColours* = nullptr);
  virtual void SetColours(uint32_t flags, const ButtonColours*);

  // Takes over the parent's control with this id, and reads its text. Without a parent, the object must have
  // its window already. True: it has a picture now.
  virtual bool SubclassAndSetup(uint16_t id, CWnd* parent);
  // SetColours and SubclassAndSetup in one. Nothing here calls it.
  virtual bool Init(uint16_t id, CWnd* parent, uint32_t flags, const ButtonColours*);
  // False: it has no picture now. The user is told of one that is there and cannot be read.
  virtual bool LoadImage(std::string_view name);
  const std::string& GetImageName() const { return imageName_; }
  virtual void SetImageStrip(ImageStrip);
  virtual void Layout();
  const Places& GetPlaces() const { return places_; }

  // With the check style it looks pressed while it is checked. Only the program checks it.
  virtual void SetCheckStyle(bool);
  virtual void SetChecked(bool);
  virtual bool IsCheckStyle() const { return checkStyle_; }
  virtual bool IsChecked() const { return checked_; }

  bool DrawItem(DRAWITEMSTRUCT&) override;
  bool PreTranslateMessage(const Msg&) override;

 protected:
  intptr_t OnMessage(const Msg&) override;

 private:
  void takeLetters(std::string_view);
  void drawFace(ButtonFacePainter&, Point origin, Point shift, uint32_t look);
  void drawLabel(CDC&, Rect, const ButtonColours&, bool disabled);
  void OnLButtonDown();
  void OnLButtonUp(uintptr_t keys, Point);
  void click();

  std::string imageName_, label_;
  std::optional<Bitmap> image_;  // as it is stored: colours are mapped once, when it is drawn
  bool mappedImage_ = false;  // The colour of its top left pixel is transparent.
  uint32_t flags_;
  std::optional<ButtonColours> colours_;
  ImageStrip strip_;
  Places places_;
  bool checkStyle_ = false, checked_ = false;
};

}  // namespace vr
