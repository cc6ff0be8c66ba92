#include "orders.h"

using namespace vr;

namespace {

constexpr const char* kColumns[] = {"O.Country", "O.Amount", "O.Shipped"};

// What the pages show: each record with its groups, and what an edit has added to the details.
std::string pages(Orders& orders) {
  std::vector<RDFieldDefinition*> shown;
  for (const auto& object : orders.details().GetObjects())
    if (RDFieldDefinition* field = object->GetFieldDefinition(); !field->IsDatabaseField())
      shown.push_back(field);
  Ref<DSRecordReader> reader = orders.open();
  return Orders::walk(*reader, [&](DSRecordReader& r) {
    must(r.EvaluateSectionFormulas(orders.details()));
    std::string line = orders.marks(r);
    for (RDFieldDefinition* field : shown) line += "/" + Orders::text(r, *field);
    return line;
  });
}

// By the records' ids.
std::map<std::string, std::string> valuesOf(Orders& orders, RDFieldDefinition& field) {
  std::map<std::string, std::string> all;
  Orders::walk(*orders.open(), [&](DSRecordReader& r) {
    return all[Orders::text(r, orders.field("O.Id"))] = Orders::text(r, field);
  });
  return all;
}

struct Edit {
  const char* name;
  void (*make)(Orders&);
  bool reads = false, evaluates = false;  // the database, the formulas of reading time
};
const Edit kEdits[] = {
    {"none",
     [](Orders&) {
     }},
    {"a print-time formula",
     [](Orders& o) {
       o.show(o.addFormula("Line", "WhilePrintingRecords; RecordNumber * 2"));
     }},
    {"a formula",
     [](Orders& o) {
       o.show(o.addFormula("Double", "{O.Amount} * 2"));
     }},
    {"a formula that counts",
     [](Orders& o) { o.show(o.addFormula("Arrival", "WhileReadingRecords; NumberVar seen := seen + 1")); },
     false, true},
    {"a sort",
     [](Orders& o) {
       o.definition().SetRecordSortField(
           0, std::make_unique<RDSortField>(&o.field("O.Amount"), vrDescendingOrder));
     }},
    {"no sort",
     [](Orders& o) {
       o.definition().RemoveRecordSortField(0);
     }},
    {"a group",
     [](Orders& o) {
       o.addGroup(o.field("O.Country"));
     }},
    {"a summary",
     [](Orders& o) {
       o.show(o.summary(o.field("O.Amount"), 1));
     }},
    {"a group in original order", [](Orders& o) { o.addGroup(o.field("O.Shipped"), 0, vrOriginalOrder); },
     false, true},
    {"a selection",
     [](Orders& o) {
       o.selectRecords("{O.Id} <> 3");
     }},
    {"a group selection",
     [](Orders& o) {
       o.selectGroups("Sum({O.Amount}, {O.Country}) > 2");
     }},
    {"a new column", [](Orders& o) { o.show("O.City"); }, true, true},
};

}  // namespace

TEST_CASE("After an edit the pages are those of a fresh reading, and cost no more than they must") {
  Orders edited;
  RDFieldDefinition& ticket = edited.show(
      edited.addFormula("Ticket", "WhileReadingRecords; NumberVar t := Rnd(1) * 1000000"), &edited.footer(0));
  for (const char* column : kColumns) edited.show(column);
  must(edited.load());
  for (const Edit& edit : kEdits) {
    CAPTURE(std::string(edit.name));
    uint32_t& rowsRead = edited.database().server().rowsRead;
    const auto before = valuesOf(edited, ticket);
    rowsRead = 0;
    edit.make(edited);
    must(edited.load());
    CHECK((rowsRead > 0) == edit.reads);
    const auto after = valuesOf(edited, ticket);
    CHECK(std::ranges::includes(before, after) != edit.evaluates);

    Orders fresh;
    for (const char* column : kColumns) fresh.show(column);
    for (const Edit* made = kEdits; made <= &edit; ++made) made->make(fresh);
    CHECK(pages(edited) == pages(fresh));
  }
}
