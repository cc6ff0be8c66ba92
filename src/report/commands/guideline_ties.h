// How an object hangs on guidelines, kept for undo. Positions alone would not bring that back: two guidelines
// may lie at one position, and a guideline stores its objects in the order in which they came.
#pragma once
#include <vector>

#include "report/objects/guideline.h"

namespace vr {

class GuidelineTies {
 public:
  GuidelineTies() = default;
  explicit GuidelineTies(const RDReportObject&);

  // Makes these the object's only ties. The object must stand in the section in which they were taken. If one
  // of the guidelines is gone, nothing changes and the answer is error::notSupported.
  ErrorCode restore(RDReportObject&) const;

 private:
  struct Tie {
    explicit Tie(const RDGuidelineConnection&);
    RDGuideline* findGuideline(const RDReportObject&) const;
    void insert(RDGuideline&, RDReportObject&) const;

    bool vertical;
    int32_t guidelineIndex;  // within its ruler
    int32_t place;           // among the guideline's connections
    HorizontalEdge horizontalEdge;
    VerticalEdge verticalEdge;
    int32_t firstValue, secondValue;  // Nobody uses them, but they are stored with the connection.
  };
  std::vector<Tie> ties_;
};

}  // namespace vr
