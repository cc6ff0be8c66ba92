// Places a second report in a section. That report is a subdocument, which the object knows by its number.
#pragma once
#include "report/objects/report_object.h"

namespace vr {

class RDFormulaFieldDefinition;
class RDReportDocument;
class RDSubreportPromptingVarLinkObject;

class RDSubreportObject : public RDReportObject {
 public:
  RDSubreportObject();
  RDSubreportObject(RDSection*, LogicalFont*, Color, uint32_t subreportNumber);
  ~RDSubreportObject() override;
  const ObjectKind& kind() const override { return kSubreportObjectKind; }

  uint32_t GetSubreportNumber() const { return number_; }
  RDReportDocument* GetSubreportDocument() const;  // null when the report has none of that number
  RDReportDefinition* GetSubreportDefinition() const;
  RDSubreportPromptingVarLinkObject* GetPromptingVarLinks() const { return links_.get(); }
  void SetPromptingVarLinks(std::unique_ptr<RDSubreportPromptingVarLinkObject>);
  bool HasRecordBoundLinks() const;

  bool IsOnDemand() const override { return onDemand_; }
  void SetOnDemand(bool);
  RDFormulaFieldDefinition* GetOnDemandCaptionFormula() const;
  RDFormulaFieldDefinition* GetPreviewTabCaptionFormula() const;
  void SetOnDemandCaptionFormula(RDFormulaFieldDefinition*);
  void SetPreviewTabCaptionFormula(RDFormulaFieldDefinition*);
  const RDFontColour* GetFontColour() const override;
  void SetFontColour(const RDFontColour&);

 private:
  uint32_t number_ = 0;
  std::unique_ptr<RDSubreportPromptingVarLinkObject> links_;
  bool onDemand_ = false;
};

}  // namespace vr
