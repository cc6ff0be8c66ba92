// Where clients get formatted pages of a report: the options of pages, and the views of the report. Many may
// be made for one report. The options are the report's.
#pragma once
#include "automation/pages/rendered_view.h"
#include "output/export/translator.h"
#include "served/IPageEngine.h"

namespace vr {

class CMPageEngine : public Faces<CMPageEngine, RenderedView, IPageEngine> {
 public:
  using Faces::Faces;
  const ViewContext& view() const override { return wholeReport_; }
  PageExportTranslator& translator() const override { return translator_; }

  VRImageType ImageOptions() const;
  Status SetImageOptions(Idle, VRImageType);
  VRPlaceHolderType PlaceHolderOptions() const;
  Status SetPlaceHolderOptions(VRPlaceHolderType);
  VRValueFormatType ValueFormatOptions() const;
  Status SetValueFormatOptions(VRValueFormatType);  // up to vrAllowComplexFieldFormatting
  Kept<CCmdTarget> CreatePageGenerator(const GroupPathArgument&, const DrillDownLevelArgument&);

 private:
  const ViewContext wholeReport_{};
  mutable PageExportTranslator translator_;
};

}  // namespace vr
