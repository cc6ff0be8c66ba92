// What a design host does with every object of a report. Places and sizes are twips.
#pragma once
#include "designer/host/design.h"
#include "report/bands/section.h"
#include "report/objects/report_object.h"
#include "served/IDReportObject.h"

namespace vr {

class ObjectDesign : public Faces<ObjectDesign, DesignOf<RDReportObject>, IDReportObject> {
 public:
  using Faces::Faces;

  Status getFullRect(int32_t& left, int32_t& top, int32_t& right, int32_t& bottom) const;
  Status getContentRect(int32_t& left, int32_t& top, int32_t& right, int32_t& bottom) const;
  Status changeObjectBounds(Ready, int32_t left, int32_t top, int32_t right, int32_t bottom,
                            RDSection* endSection, int32_t endX, int32_t endY);
  Status formatObject(Ready, HostWindow);
  // The zoom is num / den.
  Status drawObject(HostDevice, int16_t num, int16_t den, int32_t xOffset, int32_t yOffset);
  Status moveObject(Ready, RDSection& section, int32_t newX, int32_t newY, RDSection* endSection,
                    int32_t endX, int32_t endY);
  One canMove() const;
  One canResize() const;
  // These three follow what the host shows of a line or box that ends in another section. So they are no
  // steps of the history, and a host sets them as soon as it hears of a section's height.
  Status setLineBoxWidth(Idle, int32_t width);
  Status setLineBoxHeight(Idle, int32_t height);
  Status setLineBoxTop(Idle, int32_t top);
  Status formatChart(Ready, HostWindow);
  Status formatCrossTab(Ready, HostWindow);
  Status formatSubreport(Ready, HostWindow);
  Result<VRAlignment> getAlignment() const;
  Result<ComPtr<IFontDisp>> getFont() const;
  Status setAlignment(Ready, VRAlignment alignment);
  Status setFont(Ready, IFontDisp* font);
  One canMoveObjectOrder(VRObjectMoveDirection direction) const;
  Status moveObjectOrder(Ready, VRObjectMoveDirection direction);
  int32_t getObjectBaseline() const;
  Status copyToClipboard();
  std::string getToolTipText() const;

 private:
  Status alignSelection(RDTextObject&, VRAlignment);
};

}  // namespace vr
