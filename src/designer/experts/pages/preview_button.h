// A button that shows nothing but a picture, stretched to its own size, in a thin frame.
#pragma once
#include "framework/dialogs/control_object.h"
#include "platform/draw/bitmap.h"
#include "platform/window/controls.h"

namespace vr {

class StylePreviewButton : public ControlObject<CButton> {
 public:
  using ControlObject::ControlObject;

  void SetBitmap(std::optional<Bitmap>);  // nothing: it is empty

 protected:
  bool DrawItem(DRAWITEMSTRUCT&) override;

 private:
  std::optional<Bitmap> bitmap_;
};

}  // namespace vr
