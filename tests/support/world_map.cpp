/*
 * Builds a grid grouped by one field with a sum of another, and puts a map of it into the first
 * report header section. Each part moves into the next: the sum into the report's fields, the grid
 * into the map, the map into the section.
 */
#include "support/world_map.h"

#include "charts/data/detail_value_grid.h"

namespace vr {

RDMapObject& addWorldMap(TestReport& report, const char* country, const char* amount) {
  auto grid = std::make_unique<RDDetailValueGridDefinition>(report.definition());
  grid->AddConditionOptions(RDGroupOptions(&report.field(country)));
  auto sum = std::make_unique<RDSummaryFieldDefinition>(&report.fields(), SummaryLocation::AnalysisObject,
                                                        nullptr, SummaryOperands{&report.field(amount)});
  must(sum->UpdateValueType());
  // The grid gets a reference, because the report's fields own the sum from here on.
  grid->AddSummaryField(
      static_cast<RDSummaryFieldDefinition&>(report.fields().AdoptUnlisted(std::move(sum))));
  RDSection& section = *report.definition().GetSection(AreaKind::Report, 0);
  auto map = std::make_unique<RDMapObject>(
      section,
      makeRef<RDMapDefinition>(report.definition(), std::move(grid), nullptr, makeRef<RDMapStyle>()));
  map->SetSize(kWorldMapSize);
  return static_cast<RDMapObject&>(section.AddObject(std::move(map)));
}

}  // namespace vr
