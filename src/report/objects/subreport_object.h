// Places a second report in a section. That report is a subdocument, which the object knows by its number.
#pragma once
#include "report/fields/field_reference.h"
#include "report/objects/report_object.h"

namespace vr {

class RDFormulaFieldDefinition;
class RDReportDocument;
class RDSubreportPromptingVarLinkObject;

// Knows its subreport only by number and looks it up in the document of listedIn_, so each use
// must expect null. It owns its look and its links, and its destructor closes the subreport if it
// was listed.
class RDSubreportObject : public RDReportObject {
 public:
  RDSubreportObject();
  RDSubreportObject(RDSection*, LogicalFont*, Color, uint32_t subreportNumber);
  ~RDSubreportObject() override;
  const ObjectKind& kind() const override { return kSubreportObjectKind; }

  uint32_t GetSubreportNumber() const { return number_; }
  // Only changes what later lookups find. No document is opened or closed, and the destructor
  // closes the one that has the number at that time.
  void SetSubreportNumber(uint32_t number) { number_ = number; }
  RDReportDocument* GetSubreportDocument() const;  // null when the report has none of that number
  RDReportDefinition* GetSubreportDefinition() const;
  // Null without links. The object keeps ownership, and the pointer ends with SetPromptingVarLinks
  // or a successful ReleaseExternalData.
  RDSubreportPromptingVarLinkObject* GetPromptingVarLinks() const { return links_.get(); }
  void SetPromptingVarLinks(std::unique_ptr<RDSubreportPromptingVarLinkObject>);
  // Whether it is not shown: a link takes more than a parameter of the main report, which has no record.
  bool LacksRecord(const DSRecordReader& parent) const;

  bool IsOnDemand() const override { return onDemand_; }
  void SetOnDemand(bool);
  RDFormulaFieldDefinition* GetOnDemandCaptionFormula() const;
  RDFormulaFieldDefinition* GetPreviewTabCaptionFormula() const;
  void SetOnDemandCaptionFormula(RDFormulaFieldDefinition*);
  void SetPreviewTabCaptionFormula(RDFormulaFieldDefinition*);
  const RDFontColour* GetFontColour() const override;
  void SetFontColour(const RDFontColour&);

  bool IsInPageArea() const override;
  bool HasLinkedParameters() const override;
  bool HasDeferredContent() const override { return HasDeferredContentDeep(); }
  bool HasDeferredContentDeep() const override;
  void GetUsedFields(FieldCollector&, FieldWalk) const override;
  void InvalidateLayout() override;
  void OnDefaultFormatsChanged() override;
  // False if a view refused to close or the subreport could not be destroyed.
  bool ReleaseExternalData() override;
  ErrorCode RefreshData(const InstanceRun&, DSRecordReader&, bool& ready) override;
  std::string GetToolTipText() override;
  bool DrawContent(QMDrawContext&, Point offset, std::optional<Color> text) override;
  ErrorCode CreateFormattedObject(std::unique_ptr<PFFormattedObject>&, DSRecordReader&) override;
  ErrorCode WriteBounds(QMTSLVStream&) override;
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  ErrorCode SaveFields(QMTSLVStream&) override;
  ErrorCode LoadFromStream(QMTSLVStream&) override;
  ErrorCode SaveParts(QMTSLVStream&) override;
  ErrorCode LoadParts(QMTSLVStream&, RDSection*) override;
  void enterList(RDReportDefinition*);
  void nameCaptionFormulas();
  bool anyLink(bool (*holds)(RDFieldDefinition& mainField)) const;
  std::string reportName() const;

  // Not owned. Null until enterList, and until then no subreport is found.
  RDReportDefinition* listedIn_ = nullptr;
  // Set by each constructor and not null afterwards.
  std::unique_ptr<RDFontColour> look_;
  FormulaReference onDemandCaption_, previewTabCaption_;
  uint32_t number_ = 0;
  // Between LoadFromStream and LoadParts an empty list here means that a link record is still to
  // be read.
  std::unique_ptr<RDSubreportPromptingVarLinkObject> links_;
  bool onDemand_ = false;
};

}  // namespace vr
