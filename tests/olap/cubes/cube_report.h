// A report whose grids may show the cube of a generated star.
#pragma once
#include "olap/cubes/slice_condition.h"
#include "platform/com/bstr.h"
#include "support/star.h"
#include "support/test_report.h"

namespace vr {

struct CubeReport : TestReport {
  CubeReport()
      : cube(&definition().GetCubeManager().AddCube(RDOlapCubeInfo(
            {.driverPath = kOlapManagerLibrary, .databaseName = star.definition, .cubeName = "Sales"}))) {}
  // Gives the field without asking whether the cube has such a dimension; opened() does that and
  // fails if not.
  RDOlapDimensionFieldDefinition& dimension(std::string_view name) {
    RDOlapDimensionFieldDefinition* field = nullptr;
    must(findDimensionField(fields(), *cube, name, field));
    return *field;
  }
  // Numbers count from 1, the top generation.
  RDFieldDefinition& generation(std::string_view dimension, uint16_t number) {
    RDFieldDefinition* field = nullptr;
    must(fields().GetGenerationFieldByName(cube.get(), dimension, number, field));
    return *field;
  }
  ComPtr<IOlapDimension> opened(std::string_view name) {
    ComPtr<IOlapDimension> dimension;
    must(cube->FindDimension(name, dimension));
    return dimension;
  }

  // Must stay above cube: members are made in the order of their declaration, and the cube is
  // described by star.definition.
  Star star;
  const Ref<RDOlapCubeInfo> cube;
};

}  // namespace vr
