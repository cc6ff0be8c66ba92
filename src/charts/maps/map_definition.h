// What a map shows, and its style.
//
//   281 { field }   284 ... 285   283 { style } its type's record   282
#pragma once
#include "charts/data/analysis_definition.h"
#include "charts/maps/map_style.h"
#include "report/fields/field_reference.h"

namespace vr {

class RDMapDefinition : public RDAnalysisObjectDefinition {
 public:
  explicit RDMapDefinition(RDReportDefinition* report = nullptr) : RDAnalysisObjectDefinition(report) {}
  RDMapDefinition(RDReportDefinition&, std::unique_ptr<RDValueGridDefinitionBase>, RDFieldDefinition*,
                  Ref<RDMapStyle>);

  RDMapStyle* GetMapStyle() const { return style_.get(); }  // null only while it is read
  void SetMapStyle(Ref<RDMapStyle> style) { style_ = std::move(style); }
  RDFieldDefinition* GetField() const { return field_.get(); }  // only stored, if there is one
  void SetField(RDFieldDefinition* field) { field_.Set(field); }

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  uint16_t GetFirstTag() const override;
  ErrorCode LoadTSLVBody(QMTSLVStream&) override;
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&, RDSection*) override;

 private:
  FieldReference field_{this};
  Ref<RDMapStyle> style_;
};

}  // namespace vr
