// What clients can do with every object that shows a picture: cut its sides, and stretch the rest.
#pragma once
#include "automation/objects/report_object_proxy.h"
#include "report/objects/picture_object.h"

namespace vr {

class RDGraphicObjectProxy : public ObjectProxyOf<RDGraphicObject> {
 public:
  using ProxyOf::ProxyOf;

  enum class Axis : uint8_t { Horizontal, Vertical };

  struct Cropping {  // twips
    static constexpr Need readNeed = Need::Object, need = Need::Ready;
    Axis axis;
    int32_t Rect::*side, Rect::*opposite;
    int32_t get(const RDGraphicObjectProxy&) const;
    Status put(RDGraphicObjectProxy&, int32_t) const;
  };
  static constexpr Cropping LeftCropping{Axis::Horizontal, &Rect::left, &Rect::right},
      RightCropping{Axis::Horizontal, &Rect::right, &Rect::left},
      TopCropping{Axis::Vertical, &Rect::top, &Rect::bottom},
      BottomCropping{Axis::Vertical, &Rect::bottom, &Rect::top};

  struct Scaling {  // 1.0 is the picture's own size.
    static constexpr Need readNeed = Need::Object, need = Need::Ready;
    Axis axis;
    double get(const RDGraphicObjectProxy&) const;
    Status put(RDGraphicObjectProxy&, double) const;
  };
  static constexpr Scaling XScaling{Axis::Horizontal}, YScaling{Axis::Vertical};

 private:
  Status apply(const PictureScale&, Axis changed);
};

}  // namespace vr
