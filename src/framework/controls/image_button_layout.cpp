/*
 * Works out the places of window, face, focus, picture and label from flags and sizes alone,
 * without touching a window. The parts are placed across, then down, and then the edges go around
 * them; each step builds on the face that the one before has left. With KeepSize the face is the
 * given client area and the parts are fitted into it; otherwise the face grows around the parts.
 */
#include "framework/controls/image_button_layout.h"

#include <algorithm>

namespace vr {
namespace {

// All lengths are pixels. The parts are placed within a face whose top left corner is the origin. When the
// edges have come around it, the window's corner becomes the origin.
class ImageButtonLayout : public QMImageButton::Places {
 public:
  ImageButtonLayout(uint32_t flags, Size client, Size imageSize, Size labelSize) : flags_(flags) {
    face = {0, 0, client.cx, client.cy};
    image = {0, 0, imageSize.cx, imageSize.cy};
    // Otherwise the label stays empty: it takes no room, and its zero width keeps it from being
    // drawn.
    if (flags & (ImageAbove | ImageBelow | ImageLeft | ImageRight))
      label = {0, 0, labelSize.cx, labelSize.cy};
    placeAcross();
    placeDown();
    placeEdges();
  }

 private:
  using enum QMImageButton::Flag;
  static constexpr int kSideMargin = 6, kLabelGap = 2, kFaceMargin = 2, kHugMargin = 5, kFocusInset = 3;

  static void moveRight(Rect& box, int pixels) { box = box.moved({pixels, 0}); }
  static void moveDown(Rect& box, int pixels) { box = box.moved({0, pixels}); }
  static Rect grown(Rect box, int pixels) { return box.inflated(pixels, pixels); }
  bool keepsSize() const { return flags_ & KeepSize; }

  void placeAcross() {
    switch (flags_ & (ImageLeft | ImageRight)) {
      case ImageLeft: return placeImageLeft();
      case ImageRight: return placeImageRight();
      case 0:
        if (!keepsSize()) face.right = std::max(image.width(), label.width());
        moveRight(image, (face.width() - image.width()) / 2);
        moveRight(label, (face.width() - label.width()) / 2);
    }
  }

  // A picture 16 wide lies at 6 to 22, and a label 30 wide first at 24 to 54. Without KeepSize the
  // face ends at 60. With it and a client width of 100, the label moves on by 39 - 15 = 24, to 48
  // to 78.
  void placeImageLeft() {
    moveRight(image, kSideMargin);
    moveRight(label, image.right + kLabelGap);
    if (keepsSize())  // in the middle of the room beside the picture
      moveRight(label, (face.right - image.right) / 2 - label.width() / 2);
    else
      face.right = label.right + kSideMargin;
  }

  void placeImageRight() {
    if (keepsSize()) {
      moveRight(image, face.right - kSideMargin - image.right);
      moveRight(label, (face.width() - image.width()) / 2 - label.width() / 2);
    } else {
      // The label comes first, as the picture's place follows from its right side: a label 30 wide
      // at 6 to 36, a picture 16 wide at 38 to 54, the face up to 60.
      moveRight(label, kSideMargin);
      moveRight(image, label.right + kLabelGap);
      face.right = image.right + kSideMargin;
    }
  }

  void placeDown() {
    const uint32_t order = flags_ & (ImageAbove | ImageBelow);
    if (order == ImageAbove || order == ImageBelow) {
      if (order == ImageAbove)
        moveDown(label, image.height());
      else
        moveDown(image, label.height());
      if (!keepsSize()) face.bottom = image.height() + label.height();
    } else if (!order) {
      if (!keepsSize()) face.bottom = std::max(image.height(), label.height());
      moveDown(image, (face.height() - image.height()) / 2);
      moveDown(label, (face.height() - label.height()) / 2 + 1);  // A pixel lower, letters look centred.
    }
    // The margin grows outwards, so the parts need not move, but the face's corner is now at (-2,
    // -2). placeEdges sets that right.
    if (!keepsSize()) face = grown(face, kFaceMargin);
  }

  void placeEdges() {
    const int extra = (flags_ & Framed ? 1 : 0) + (flags_ & WideFace ? 2 : 0);
    window = face = grown(face, extra);
    // The face then follows the picture alone, while the window keeps the size worked out above.
    if (flags_ & FaceHugsImage) face = grown(image, kHugMargin + (keepsSize() ? 0 : kFaceMargin) + extra);
    focus = grown(face, -kFocusInset);
    // One shift for all five keeps them in step. A face from -2 to 22 with Framed and WideFace
    // grows by 3 to -5 to 25; moved by 5, the window is 0 to 30.
    const Point toOrigin = Point{} - window.topLeft();
    for (Rect* box : {&window, &face, &focus, &image, &label}) *box = box->moved(toOrigin);
  }

  uint32_t flags_;
};

// The width of the border that the system draws around a window with this style.
int borderOf(uint32_t exStyle) {
  // The first style that fits decides; borders are not added up.
  if (exStyle & WS_EX_CLIENTEDGE) return 2;
  if (exStyle & WS_EX_STATICEDGE) return 1;
  return exStyle & WS_EX_DLGMODALFRAME ? 3 : 0;
}

}  // namespace

QMImageButton::Places layOutImageButton(uint32_t flags, uint32_t exStyle, Size client, Size image,
                                        Size label) {
  QMImageButton::Places places = ImageButtonLayout(flags, client, image, label);
  // Only the window grows by the border. Its corner becomes negative, (-2, -2) for a client edge,
  // while the other places stay relative to the client area.
  places.window = places.window.inflated(borderOf(exStyle), borderOf(exStyle));
  return places;
}

}  // namespace vr
