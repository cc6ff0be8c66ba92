// The fields by which grids refer to their cube.
#include "support/stored.h"
#include "support/test_pch.h"
#include "tests/olap/cubes/cube_report.h"

using namespace vr;
using stored::hex;

namespace {

// Gives the bytes by which a field is described when it is copied, for comparing them or reading
// them into another report.
std::string describe(const RDFieldDefinition& field) {
  return stored::asArchive([&](QMArchive& archive) { return field.WriteEmbeddedDescription(archive); });
}

}  // namespace

TEST_CASE("Each dimension and generation has one field, which goes with its last use") {
  CubeReport report;
  RDFieldManager& fields = report.fields();
  auto& third = report.generation("Date", 3);
  // Asking twice must give the same object, not an equal one, hence the comparison of addresses.
  CHECK(&third == &report.generation("Date", 3));
  CHECK(&third != &report.generation("Date", 1));
  CHECK(&static_cast<RDOlapGenerationFieldDefinition&>(third).GetDimensionField()[0] ==
        &report.dimension("Date"));
  // Generations count from 1 and levels from 0, so generation 3 is shown as Level 2. The
  // descriptive name puts the cube's name in front.
  const struct {
    const RDFieldDefinition& field;
    const char *name, *shown;
  } names[] = {
      {report.dimension("Date"), "Date", "Sales.Date"},
      {report.generation("Date", 1), "Date, Level 0", "Sales.Date, Level 0"},
      {third, "Date, Level 2", "Sales.Date, Level 2"},
  };
  for (const auto& [field, name, shown] : names) {
    CHECK(field.GetName() == name);
    CHECK(field.GetDescriptiveName() == shown);
  }

  { const FieldReference use(nullptr, &third), hold(nullptr, &third, CountedAs::Hold); }
  { const FieldReference use(nullptr, &report.generation("Date", 1)); }
  // Both generation fields have lost their last reference, and with them the dimension field that
  // they used has gone too. The variable third and the table of names refer to fields the report
  // no longer has, so they must not be used below.
  CHECK(fields.GetFields(FieldKind::OlapGeneration).empty());
  CHECK(fields.GetFields(FieldKind::OlapDimension).empty());

  RDFieldDefinition *measure = nullptr, *same = nullptr;
  CHECK(fields.GetGridSummaryField(measure) == 0);
  CHECK(fields.GetGridSummaryField(same) == 0);
  CHECK(measure == same);
  CHECK(measure->GetName() == "Value");
  CHECK(measure->GetValueType() == FieldType::Number);
}

TEST_CASE("A dimension's field shows members by names or aliases, also after its cube was opened again") {
  CubeReport report;
  RDOlapDimensionFieldDefinition& region = report.dimension("Region");
  ComPtr<IOlapDimension> first, second;
  CHECK(region.GetDimension(first) == 0);
  CHECK(region.GetDimension(second) == 0);
  // The field keeps the dimension it has opened and gives the same object again.
  CHECK(first == second);

  const struct {
    const char* member;
    bool aliases;
    const char* shown;
  } cases[] = {
      {"\\\\Region\\\\Germany", false, "Germany"},
      {"\\\\Region\\\\Germany", true, "Deutschland"},
      {"\\\\Region\\\\USA", true, "USA"},  // It has none.
  };
  std::string text;
  for (const auto& [member, aliases, shown] : cases) {
    CHECK(region.GetMemberDisplayName(member, aliases, text) == 0);
    CHECK(text == shown);
  }
  // A missing alias falls back to the name, but a missing member is an error.
  CHECK(region.GetMemberDisplayName("\\\\Region\\\\Mars", true, text) == error::fieldObjectsFailed);

  int16_t generation = 0;
  bool isLevel = false;
  // The number in the text is a level, so 1 is answered as generation 2, with isLevel telling
  // which way it was written.
  CHECK(region.ParseGenerationName("Region, Level 1", generation, isLevel) == 0);
  CHECK(generation == 2);
  CHECK(isLevel);
  CHECK(region.ParseGenerationName("Country", generation, isLevel) == error::denormalizedNamesFailed);

  // Copied before Clear and set again after it, so that the cube can be opened anew from the same
  // texts.
  const OlapCubeTexts texts = report.cube->GetTexts();
  report.cube->Clear();
  report.cube->SetTexts(texts);
  CHECK(region.GetDimension(second) == 0);
  // The variable first still holds the old dimension, so the new one cannot have the same address
  // by chance.
  CHECK(first != second);
  // The field for an unknown dimension can be made; only opening the dimension fails.
  CHECK(report.dimension("Customer").GetDimension(first) == error::dimensionNotFound);
}

TEST_CASE("A report keeps the fields of its cubes, whether or not it has a grid") {
  CubeReport report;
  // These references keep the fields in use until the report has been saved, as a field goes with
  // its last use.
  const FieldReference year(nullptr, &report.generation("Date", 2)),
      region(nullptr, &report.dimension("Region"));
  RDFieldDefinition* measure = nullptr;
  must(report.fields().GetGridSummaryField(measure));
  const FieldReference value(nullptr, measure);
  const auto read = report.reread();
  const RDFieldManager& fields = read->fields();
  // Only Region is referred to directly. The field of Date is there because the generation field
  // depends on it.
  REQUIRE(fields.GetFields(FieldKind::OlapDimension).size() == 2);
  REQUIRE(fields.GetFields(FieldKind::OlapGeneration).size() == 1);
  CHECK(fields.GetFields(FieldKind::OlapGridSummary).size() == 1);
  const auto& generation =
      static_cast<RDOlapGenerationFieldDefinition&>(*fields.GetFields(FieldKind::OlapGeneration)[0]);
  CHECK(generation.GetName() == "Date, Level 1");
  CHECK(generation.GetGeneration() == 2);
  CHECK(generation.GetDimensionField()->GetDimensionName() == "Date");
  // The report read back has its own cube object, so the two are compared by what they describe
  // and not by address.
  CHECK(generation.GetDimensionField()->GetCubeInfo()->Matches(*report.cube));
  CHECK(read->save() == report.save());
}

TEST_CASE("A stored field is sought among other records, and refused when its cube is not in the report") {
  CubeReport report;
  TestReport other;
  // Reads the bytes into a newly made field against the fields of the given report, which is where
  // its cube is sought.
  const auto readIn = [](TestReport& reading, const std::string& bytes) {
    return reading.read(bytes, [&](QMTSLVStream& stream) {
      return makeOlapField(FieldKind::OlapDimension, reading.fields())->ReadTSLV(stream);
    });
  };
  std::string bytes;
  REQUIRE(report.write(
              bytes, [&](QMTSLVStream& stream) { return report.dimension("Region").SaveTSLV(stream); }) == 0);
  // The first record is passed over in the search for the field; the second ends the search, so
  // the field after it is not found.
  const std::string unknown = hex("13 E7"), reportBegins = hex("10 65");
  CHECK(readIn(report, unknown + bytes) == 0);
  CHECK(readIn(report, reportBegins + bytes) == error::recordNotFound);
  CHECK(readIn(other, bytes) == error::unsupportedVersion);
}

TEST_CASE("A copied field brings its cube into another report") {
  CubeReport report;
  const std::string bytes = describe(report.generation("Date", 3));
  CHECK(bytes.starts_with(hex("07 00 03 00 06 00 00 00 04") + "Date"));
  TestReport other;
  RDFieldDefinition* pasted = nullptr;
  CHECK(stored::fromArchive(bytes, [&](QMArchive& archive) {
          return other.fields().ReadEmbeddedField(archive, pasted);
        }) == 0);
  REQUIRE(pasted);
  CHECK(pasted->GetDescriptiveName() == "Sales.Date, Level 2");
  // Nothing else here adds a cube to the other report, so the one at index 0 came with the field.
  CHECK(other.definition().GetCubeManager().GetCubeInfos()[0]->Matches(*report.cube));
}
