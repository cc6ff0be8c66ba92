// A map on a page. The map control draws it, and finds the region at a point.
#pragma once
#include "charts/maps/map_instance.h"
#include "output/formatting/analysis/formatted_analysis.h"

namespace vr {

namespace mapDrawing {
class DSMapControlBase;
}

class PFFormattedMapObject : public PFFormattedAnalysisObject, public Pooled<PFFormattedMapObject> {
 public:
  using Pooled<PFFormattedMapObject>::operator new;
  using Pooled<PFFormattedMapObject>::operator delete;
  explicit PFFormattedMapObject(RDMapObject& map, PFFormattedSection* section = nullptr)
      : PFFormattedAnalysisObject(map, section) {}

  // A map that no layer suits is not there.
  bool IsVisible() const override { return mapReady_ && PFFormattedAnalysisObject::IsVisible(); }
  ErrorCode Format(bool& dropped, const FormatRequest&) override;
  ErrorCode DrawPicture(QMDrawContext&, const Rect&) override;
  void RegisterResources(PageContentWriter&) override;
  ErrorCode Save(PageContentWriter&, Point offset) override;

 private:
  ErrorCode prepareDrawing(const FormatRequest&) override;
  ErrorCode drawAnalysis(QMDrawContext&, const Rect&) override;
  ErrorCode findDataPoint(const Rect&, Point, std::optional<DataPoint>&) const override;
  ErrorCode describePoint(const Rect&, Point, std::string&) const override;

  DSMapInstance& map() const { return static_cast<DSMapInstance&>(*instance_); }
  // The renderer, with this drawing's numbers bound. Null without a map control. The caller holds the lock.
  mapDrawing::DSMapControlBase* bind() const;
  void drawPictures(Size);

  bool mapReady_ = true;  // false once the control could not draw it
};

}  // namespace vr
