// A cross-tab whose rows and columns tests set themselves.
#pragma once
#include "report/bands/bands_report.h"
#include "report/needs/grids.h"

namespace vr {

// Both an object in a section and the contents of a grid. Whatever would count labels or refresh
// does nothing, so the groups stay as a test put them.
class CrossTab : public PlainObject, public CrossTabContents {
 public:
  using Groups = std::vector<std::unique_ptr<RDGroupOptions>>;

  explicit CrossTab(RDSection& section) : PlainObject(section, ObjectTrait::CrossTab) {}
  // The definition must still be alive here, as the cross-tab takes itself off it.
  ~CrossTab() override { GetReportDefinition()->RemoveCrossTab(*this); }
  uint8_t GetGridIdentifier() const override { return identifier; }
  size_t GetDataKindCount() const override { return bool(used); }
  void CountLabels() override {}
  ErrorCode RemoveEmptyGroups() override { return 0; }
  std::optional<FieldType> GetRowColumnValueType(std::string_view) const override { return {}; }
  void CollectValueGridFields(FieldCollector&) const override {}
  size_t GetGroupCount() const override { return rows.size() + columns.size(); }
  // Rows come first: with 2 rows, index 2 is columns[0]. The index must be below GetGroupCount().
  RDGroupOptions* GetGroup(size_t i) override {
    return i < rows.size() ? rows[i].get() : columns[i - rows.size()].get();
  }
  // Counts within one owner and, unlike GetGroup, gives null past the end.
  RDGroupOptions* FindGroup(GroupOwner owner, uint8_t i) override {
    const Groups& groups = owner == GroupOwner::Row ? rows : columns;
    return i < groups.size() ? groups[i].get() : nullptr;
  }
  void Refresh() override {}

  uint8_t identifier = 0;
  Groups rows, columns;
};

// In the report's header. The report does not know it as a grid yet.
inline CrossTab& addCrossTab(BandsReport& report) {
  RDSection& section = report.section("RH");
  return static_cast<CrossTab&>(section.AddObject(std::make_unique<CrossTab>(section)));
}

}  // namespace vr
