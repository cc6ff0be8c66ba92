// Lines and boxes. They may end in a later section than they begin, and are changed only in the design: here
// a format event is no exception.
#pragma once
#include "automation/objects/report_object_proxy.h"
#include "report/objects/drawing_object.h"
#include "served/IBoxObject.h"
#include "served/ILineObject.h"

namespace vr {

class DrawingProxy : public ObjectProxyOf<RDDrawingObject> {
 public:
  using ProxyOf::ProxyOf;

  // ---- The two ends, each in its section, without the thickness of the line. Twips.
  int32_t Left() const { return start().x; }
  int32_t Top() const { return start().y; }
  int32_t Right() const { return end().x; }
  int32_t Bottom() const { return end().y; }

  static constexpr auto Suppress = inDesign(PlainObjectProxy::Suppress);
  static constexpr auto LineColor = inDesign(PlainObjectProxy::BorderColor);
  int32_t LineThickness() const { return object().GetLineThickness(); }
  Status SetLineThickness(Ready, int32_t twips);  // Only 0 for dashes and dots.
  bool ExtendToBottomOfSection() const { return object().extendToBottomOfSection; }
  void SetExtendToBottomOfSection(Ready, bool);

 protected:
  static constexpr int32_t kLeastLength = 60;  // within one section

  Point start() const { return object().GetPosition(); }
  Point end() const { return object().endPoint; }
  RDSection& endSection() const;
  bool endsElsewhere() const { return &endSection() != object().GetSection(); }
  // Moves both ends of a line or box as one change. Sections grow with it. A refused move changes nothing.
  Status span(Point start, Point end);
  // For clients that know it only as a report object.
  Status place(const Rect& content) override;
  Status thinFor(VRLineStyle);  // Dashes and dots have no thickness.
  void setOption(bool& option, bool on);
};

class RDLineObjectProxy : public Faces<RDLineObjectProxy, ProxyOf<RDLineObject, DrawingProxy>, ILineObject> {
 public:
  using Faces::Faces;

  Status SetLeft(Ready, int32_t);  // moves the line as it is
  Status SetTop(Ready, int32_t);
  Status SetRight(Ready, int32_t);
  Status SetBottom(Ready, int32_t);
  VRLineStyle LineStyle() const { return VRLineStyle(object().GetLineStyle()); }
  Status SetLineStyle(Ready, VRLineStyle);
  RDSection* EndSection() const { return &endSection(); }
};

class RDBoxObjectProxy : public Faces<RDBoxObjectProxy, ProxyOf<RDBoxObject, DrawingProxy>, IBoxObject> {
 public:
  using Faces::Faces;

  Status SetLeft(Ready, int32_t);  // The other edges stay.
  Status SetTop(Ready, int32_t);
  Status SetRight(Ready, int32_t);
  Status SetBottom(Ready, int32_t);
  RDSection* BottomRightSection() const { return &endSection(); }

  VRLineStyle LineStyle() const { return VRLineStyle(object().GetLineStyle()); }
  Status SetLineStyle(Ready, VRLineStyle);
  static constexpr auto FillColor = inDesign(PlainObjectProxy::BackColor);

  // ---- A box with rounded corners has no shadow, and is always closed at a page break.
  bool HasDropShadow() const { return PlainObjectProxy::HasDropShadow.get(*this); }
  Status SetHasDropShadow(Ready, bool);
  bool CloseAtPageBreak() const override { return object().closeAtPageBreak; }
  Status SetCloseAtPageBreak(bool) override;
  int32_t CornerEllipseWidth() const { return corner().cx; }
  int32_t CornerEllipseHeight() const { return corner().cy; }
  Status SetCornerEllipseWidth(Ready, int32_t width) { return setCorner(&Size::cx, width); }
  Status SetCornerEllipseHeight(Ready, int32_t height) { return setCorner(&Size::cy, height); }

 private:
  Size corner() const { return (*object().GetAdornment())->corner; }
  bool isRounded() const { return corner().cx > 0 && corner().cy > 0; }
  Status setCorner(int32_t Size::*side, int32_t twips);
};

}  // namespace vr
