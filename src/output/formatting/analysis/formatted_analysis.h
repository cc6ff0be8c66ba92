// A chart or a map on a page. It keeps the numbers that it shows, since another group may draw with the same
// instance.
#pragma once
#include "charts/values/drawings.h"
#include "output/formatting/objects/formatted_picture.h"

namespace vr {

class PFFormattedAnalysisObject : public PFFormattedGraphicObject {
 public:
  bool IsAnalysisObject() const override { return true; }
  ErrorCode Format(bool& dropped, const FormatRequest&) override;
  void Draw(QMDrawContext&, const Rect& clip, Point offset) override;  // The border lies over the content.
  void DrawContent(QMDrawContext&, const Rect& clip, Point offset) override;
  bool HasPicture() const override { return instance_ && grid_; }
  void RegisterResources(PageContentWriter&) override;

  // ---- For a viewer. Points are those of the page.
  // Leads into the group under the point. Only an object that shows groups of the report has such a path.
  bool HasDrillDownPath() const override;
  ErrorCode GetDrillDownPath(const DSReportParameters&, Point, GroupPath&, std::string& text) const override;
  // Answers error::userCancelled if no group is there.
  ErrorCode GetDrillDownInfo(const DSReportParameters&, Point, DrillDownInfo&) const override;
  // What stands under the point. `changed` tells whether it is another text than the last time. Nothing here
  // calls it.
  ErrorCode GetTipTextAt(Point, std::string& text, bool& changed);

 protected:
  PFFormattedAnalysisObject(RDAnalysisObject& object, PFFormattedSection* section)
      : PFFormattedGraphicObject(object, section) {}

  RDAnalysisObject& analysisObject() const { return static_cast<RDAnalysisObject&>(GetReportObject()); }
  Rect wholePlace(Point offset) const;  // The place of all content, also of what lies on other pages.

  // Called once the instance and its numbers are there.
  virtual ErrorCode prepareDrawing(const FormatRequest&) { return 0; }
  virtual ErrorCode drawAnalysis(QMDrawContext&, const Rect& whole) = 0;
  // What stands at the point: a group of the value grid, and one of its series if that is meant alone.
  struct DataPoint {
    size_t group;
    std::optional<size_t> series;
  };
  virtual ErrorCode findDataPoint(const Rect& whole, Point, std::optional<DataPoint>&) const = 0;
  virtual ErrorCode describePoint(const Rect& whole, Point, std::string& text) const = 0;  // may find nothing

  Ref<DSObjectInstance> instance_;
  Ref<DSAnalysisGrid> grid_;

 private:
  ErrorCode findDrawing(DSRecordReader&);

  std::string lastTipText_;
};

}  // namespace vr
