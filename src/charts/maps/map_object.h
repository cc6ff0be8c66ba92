// A map in a section. charts/data/analysis_object.h has all that it shares with charts, also its records.
//
//   182 { 179 { ... }  natural size }   parts   definition   183
//
// map_object.cpp has the bodies, but for CreateFormattedObject, which lies beside the formatted object.
#pragma once
#include "charts/data/analysis_object.h"
#include "charts/maps/map_definition.h"

namespace vr {

extern const ObjectKind kMapObjectKind;

class RDMapObject : public RDAnalysisObject {
 public:
  RDMapObject() = default;  // Makes an empty object, to be filled by reading.
  RDMapObject(RDSection&, Ref<RDMapDefinition>);

  RDMapDefinition* GetMapDefinition() const { return static_cast<RDMapDefinition*>(GetDefinition()); }
  RDMapStyle* GetMapStyle() const {  // null without a definition
    return GetDefinition() ? GetMapDefinition()->GetMapStyle() : nullptr;
  }

  const ObjectKind& kind() const override { return kMapObjectKind; }
  bool DrawContent(QMDrawContext&, Point offset, std::optional<Color> text) override;
  ErrorCode CreateFormattedObject(std::unique_ptr<PFFormattedObject>&, DSRecordReader&) override;

 protected:
  Ref<RDAnalysisObjectDefinition> makeDefinition(RDReportDefinition* report) const override {
    return makeRef<RDMapDefinition>(report);
  }
};

}  // namespace vr
