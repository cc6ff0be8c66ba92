/*
 * Checks how formatted objects relate to the PFFormattedSection they are added to: their reading
 * order, the origin they take from it, and whether they lead into a group.
 */
#include "output/formatting/formatted_section.h"
#include "sheet.h"

using namespace vr;

TEST_CASE_FIXTURE(Sheet, "objects are read by row, then from the left, then as their section lists them") {
  const auto section = makeRef<PFFormattedSection>(report.details(), nullptr, makeRef<PFRecordState>());
  section->position = {10, 20};
  // Listed in reading order, so that an index is also a rank. The first lies furthest right but in
  // a higher row; the last two coincide, which leaves the order in the section to decide.
  const Point places[] = {{500, 0}, {0, 100}, {300, 100}, {300, 100}};
  for (Point place : places) {
    Piece piece = format(addText("a"));
    piece->SetPosition(place);
    section->AddObject(std::move(piece));
  }
  const auto& objects = section->GetObjects();
  for (size_t a = 0; a < objects.size(); ++a) {
    CHECK(objects[a]->GetSectionOrigin() == Point{10, 20});
    for (size_t b = 0; b < objects.size(); ++b) {
      // An object is neither before nor after itself: with a equal to b both must be false.
      CHECK(objects[a]->IsBefore(*objects[b]) == (a < b));
      CHECK(objects[a]->IsAfter(*objects[b]) == (a > b));
    }
  }
}

TEST_CASE_FIXTURE(Sheet, "only the data of a group's section lead into the group") {
  RDSection& header = *report.addGroup(report.field("Customers.Country")).GetHeaderArea().GetSection(0);
  const struct {
    RDSection& section;
    RDFieldDefinition& field;
    bool leads;
  } cases[] = {
      {header, report.field("Customers.Country"), true},
      {header, report.addParameter("Since", FieldType::Date), false},
      {report.details(), report.field("Customers.Country"), false},
  };
  for (auto& c : cases) {
    // The header serves two cases, but a new formatted section holds just the one piece, so index
    // 0 is the object in question.
    const auto section = makeRef<PFFormattedSection>(c.section, nullptr, makeRef<PFRecordState>());
    section->AddObject(
        format(c.section.AddObject(std::make_unique<RDFieldObject>(&c.section, &c.field, font))));
    CHECK(section->GetObjects()[0]->HasDrillDownPath() == c.leads);
  }
}
