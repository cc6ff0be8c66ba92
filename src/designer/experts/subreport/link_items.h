// The links of subreports as dialogs and experts edit them, apart from any window. A link hands the value of
// a field of the report to a parameter of the subreport, which may select its records by it.
#pragma once
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "report/fields/field_reference.h"
#include "report/fields/parameter_field.h"
#include "report/objects/subreport_links.h"

namespace vr {

class QMCommand;
class RDReportDefinition;
class RDReportDocument;
class RDSubreportObject;

// A link by names, which outlives the documents of its fields. All are names as formulas write them.
struct SubreportLinkNames {
  std::string mainField;
  std::string subreportField;  // empty: the subreport does not select by the link
  std::string parameter;       // empty: one that is made for the link
  bool operator==(const SubreportLinkNames&) const = default;
};

class VLinkListItem {
 public:
  VLinkListItem(RDReportDocument& subreport, RDFieldDefinition& mainField,
                RDFieldDefinition* subreportField = nullptr,
                RDPromptingVarFieldDefinition* parameter = nullptr);

  RDReportDocument& GetSubreportDocument() const { return subreport_; }
  const std::string& GetText() const { return text_; }  // the main field's name
  RDFieldDefinition* GetMainField() const { return mainField_.get(); }
  // Null: the subreport does not select by the link.
  RDFieldDefinition* GetSubreportField() const { return subreportField_.get(); }
  void SetSubreportField(RDFieldDefinition* field) { subreportField_.Set(field); }
  // Null: one is made, or found again, when the link is applied.
  RDPromptingVarFieldDefinition* GetParameterField() const { return parameter_.get(); }
  void SetParameterField(RDPromptingVarFieldDefinition* parameter) { parameter_.Set(parameter); }
  bool FeedsUsersParameter() const { return parameter_ && !IsMadeForLink(*parameter_); }
  SubreportLinkNames CreateLinkNames() const;

 private:
  RDReportDocument& subreport_;
  std::string text_;
  FieldReference mainField_, subreportField_;
  FieldReferenceTo<RDPromptingVarFieldDefinition> parameter_;
};
using LinkItems = std::vector<std::unique_ptr<VLinkListItem>>;

// The links are appended to those that are there. Links without a main field are left out, and names of which
// a field is missing. Only tests call the second function.
void BuildLinkItemsFromSubreport(const RDSubreportObject&, LinkItems&);
void BuildLinkItemsFromNames(RDReportDefinition& container, RDReportDocument& subreport,
                             std::span<const SubreportLinkNames>, LinkItems&);

// The command that gives these subreports exactly the links that are listed for them, with the parameters and
// selections that belong to them. Null: they have them already.
std::unique_ptr<QMCommand> MakeSubreportLinksCommand(RDReportDocument& container,
                                                     std::span<RDSubreportObject* const>, LinkItems);

}  // namespace vr
