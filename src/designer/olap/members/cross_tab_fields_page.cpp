// The page "Fields" of an expert that makes a cross-tab of a cube: what is chosen of a dimension becomes the
// generations that the cross-tab needs.
#include <algorithm>

#include "designer/olap/members/fields_page.h"
#include "olap/members.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"

namespace vr {
namespace {

class VFieldMemberPageCT : public VFieldMemberPage {
 public:
  using VFieldMemberPage::VFieldMemberPage;

 private:
  void LoadFields() override {
    for (size_t i = 0; i < settings_.crossTabFields.size(); ++i) {
      auto* generation = dynamic_cast<RDOLAPCrossTabFieldDefinition*>(settings_.crossTabFields[i].get());
      RDOLAPDatabaseFieldDefinition* dimension = generation ? generation->GetDimensionField() : nullptr;
      if (!dimension || isChosen(*dimension)) continue;
      OLAPReportFieldItem& item = insert(std::make_unique<OLAPReportFieldItem>(*dimension), -1);
      item.choice->members = dimension->GetMembers();
      if (i < settings_.aliasTables.size()) item.choice->aliasTable = settings_.aliasTables[i];
    }
  }

  void SaveFields() override {
    settings_.crossTabFields.clear();
    settings_.aliasTables.clear();
    for (int row = 0; row < countChosen(); ++row) {
      const DimensionChoice& choice = *chosen(row).choice;
      auto* dimension = dynamic_cast<RDOLAPDatabaseFieldDefinition*>(chosen(row).GetField());
      if (!dimension) continue;
      const std::vector<FieldReference> generations = generationsOf(*dimension);
      for (const OlapMember& member : choice.members)
        for (const uint16_t generation : coveredGenerations(member, uint16_t(generations.size())))
          add(generations[generation - 1u].get(), choice.aliasTable);
      dimension->SetMemberLists(choice.members);
    }
  }

  void AddMeasuresEntry() override {}  // The cross-tab summarizes the values.
  bool IsCrossTabPage() const override { return true; }

  bool isChosen(const RDFieldDefinition& field) const {
    for (int row = 0; row < countChosen(); ++row)
      if (chosen(row).GetField() == &field) return true;
    return false;
  }

  // The generations of a dimension, from the top one on. Each is a column of the cube's table.
  std::vector<FieldReference> generationsOf(const RDOLAPDatabaseFieldDefinition& dimension) const {
    RDFieldManager& fields = settings_.GetReportDefinition().GetFieldManager();
    const QMErrorInfoPtr earlier = QMGetCurrentError();
    std::vector<FieldReference> generations;
    RDDatabaseFieldDefinition* column = nullptr;
    const auto find = [&](size_t number) {
      return !fields.GetDatabaseField(dimension.GetShortName() + ", Gen " + std::to_string(number),
                                      dimension.GetTableAlias(), column);
    };
    while (find(generations.size() + 1)) generations.emplace_back(nullptr, column, CountedAs::Hold);
    // The search ends with a failure, behind the last generation. That is no error of the user's.
    static_cast<void>(QMSetCurrentError(earlier));
    return generations;
  }

  void add(RDFieldDefinition* generation, const std::string& aliasTable) {
    auto& fields = settings_.crossTabFields;
    if (std::ranges::find(fields, generation, &FieldReference::get) != fields.end()) return;
    fields.emplace_back(nullptr, generation, CountedAs::Hold);
    settings_.aliasTables.push_back(aliasTable);
  }
};

}  // namespace

VWizardPageDialog* makeExpertFieldsPage(CWnd* expert, ReportExpertInfo& settings) {
  if (settings.expertKind == ExpertKind::CrossTab) return new VFieldMemberPageCT(expert, settings);
  return new VFieldMemberPage(expert, settings);
}

}  // namespace vr
