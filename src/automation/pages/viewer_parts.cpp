/*
 * Builds the objects that serve viewers for one report and finds among them the one that has a
 * wanted interface. The parts and their two connection points live together in a single object, so
 * the pointers handed out are good only as long as it exists.
 */
#include "automation/pages/viewer_parts.h"

#include "automation/pages/report_source.h"
#include "automation/pages/viewer_output.h"
#include "model/IVantrelViewerSink.h"
#include "report/document/report_document.h"

namespace vr {
namespace {

class AllViewerParts : public ViewerParts {
 public:
  explicit AllViewerParts(RDReportDocument& report)
      : sinks_(report, IVantrelViewerSink::iid),
        windowSinks_(report, IVantrelViewerWindowSink::iid),
        source_(report, sinks_),
        output_(report),
        windowOutput_(report, windowSinks_) {}

  void* find(const GUID& iid) override {
    // The parts are asked in this order and the first that knows the interface answers. The casts
    // give the list one common element type.
    for (ViewerBody* part : {static_cast<ViewerBody*>(&source_), static_cast<ViewerBody*>(&output_),
                             static_cast<ViewerBody*>(&windowOutput_)})
      if (void* found = part->findPart(iid)) return found;
    return nullptr;
  }
  std::vector<CConnectionPoint*> connectionPoints() override { return {&sinks_, &windowSinks_}; }

 private:
  // Must stay above the parts: members are built in the order of declaration and destroyed in
  // reverse, and two of the parts hold references to these points.
  CConnectionPoint sinks_, windowSinks_;
  ReportSource source_;
  ViewerOutput output_;
  ViewerWindowOutput windowOutput_;
};

}  // namespace

std::unique_ptr<ViewerParts> createViewerParts(RDReportDocument& report) {
  return std::make_unique<AllViewerParts>(report);
}

}  // namespace vr
