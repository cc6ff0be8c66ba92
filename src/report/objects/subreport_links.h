// How values of the main report reach a subreport: each link feeds one of its parameters, and may name the
// field of the subreport that is compared with it.
//
//   260 { 259 { count } }   262 { parameter number, main field, no subreport field, [kind, index] } ...   261
#pragma once
#include "framework/error.h"
#include "report/fields/field_reference.h"

namespace vr {

class RDFieldDefinition;
class RDParameterFieldDefinition;
class RDReportDocument;

class RDPromptingVarLinkItem : public QMAssociationItem {
 public:
  RDPromptingVarLinkItem();
  RDPromptingVarLinkItem(RDParameterFieldDefinition*, RDFieldDefinition* mainReportField,
                         RDFieldDefinition* subreportField);
  ~RDPromptingVarLinkItem() override;

  RDParameterFieldDefinition* GetParameterField() const;
  RDFieldDefinition* GetMainReportField() const;
  RDFieldDefinition* GetSubreportField() const;
  void SetParameterField(RDParameterFieldDefinition*);
  void SetMainReportField(RDFieldDefinition*);
  void SetSubreportField(RDFieldDefinition*);
  uint16_t GetParameterNumber() const;  // also: GetFieldKind
  bool IsComplete() const;
  bool RefersTo(const void* parameterNumber) const override;  // also: Matches
  void Resolve(RDReportDocument& subreport);
};

class RDPromptingVarLinkObject : public QMObject {
 public:
  const QMOwnerArray<RDPromptingVarLinkItem>& GetLinks() const { return links_; }
  void AddLink(RDParameterFieldDefinition*, RDFieldDefinition* mainReportField,
               RDFieldDefinition* subreportField);
  void RemoveLinkAt(const RDPromptingVarLinkItem*);
  RDPromptingVarLinkItem* FindLink(uint16_t parameterNumber) const;
  bool IsValid() const;  // pruned since the last edit, and all complete
  void PruneIncompleteLinks();
  void ResolveLinks(RDReportDocument& subreport);

 protected:
  QMOwnerArray<RDPromptingVarLinkItem> links_;

 private:
  bool pruned_ = true;
};

class RDSubreportPromptingVarLinkObject : public RDPromptingVarLinkObject {
 public:
  static ErrorCode Load(QMTSLVStream&, std::unique_ptr<RDSubreportPromptingVarLinkObject>&);
  ErrorCode SaveTSLV(QMTSLVStream&) override;
};

}  // namespace vr
