#include "database/dictionary/field.h"

#include "platform/window/script.h"
#include "support/dictionary_maker.h"

using namespace vr;

namespace {

// The values of a field that is read alone, as texts. "-" is a null.
std::vector<std::string> valuesOf(DictStoredField& field) {
  std::vector<std::string> values;
  std::vector<std::byte> buffer(field.GetLength() + 1);
  bool isNull = false, got = true;
  REQUIRE(field.OpenForReading() == 0);
  for (;;) {
    REQUIRE(field.ReadNextRecord(std::span(buffer).first(field.GetLength()), isNull, got) == 0);
    if (!got) break;
    values.push_back(isNull ? "-" : reinterpret_cast<const char*>(buffer.data()));
  }
  field.EndReading();
  return values;
}

}  // namespace

TEST_CASE("A field can be read alone") {
  ShopDictionary file;
  file.addFormula("Title", "'Größe: ' + 'übergroß'");
  file.addFormula("Late", "WhilePrintingRecords; {clients.NAME}");
  file.addView("All", {{"T", {"Name=clients.NAME", "Title=@Title", "Late=@Late"}}});
  const auto catalog = file.writeAndOpen();
  DictStoredTable& table = catalog->FindViewByName("All")->GetOwnTable(0);
  REQUIRE(table.Open());
  CHECK(valuesOf(table.GetStoredField(0)) == std::vector<std::string>{"Abel", "Dürr", "Cruz"});
  CHECK(valuesOf(table.GetStoredField(1)) == std::vector<std::string>{"Größe: übergroß"});
  CHECK_FALSE(table.GetField(1).IsWhileReadingRecords());
  CHECK(table.GetField(2).IsWhileReadingRecords());
  std::byte small[2];
  bool isNull, got;
  CHECK(table.GetStoredField(1).ReadNextRecord(small, isNull, got) == error::notSupported);
  table.Close();
}

TEST_CASE("Uses and marks of a field reach what it shows") {
  ShopDictionary file;
  const auto catalog = file.writeAndOpen();
  DictStoredTable& clients = catalog->GetView(0).GetOwnTable(0);
  REQUIRE(clients.Open());
  DictStoredField& label = clients.GetStoredField(2);
  DBTableField* const name = clients.GetField(1).GetPhysicalField();
  REQUIRE(label.GetReferenceName() == "@Label");

  label.ReleaseUse();
  CHECK_FALSE(label.IsInUse());
  label.AddUse();
  CHECK(label.IsInUse());
  CHECK(label.GetSourceTable() == &name->GetOwner());

  CHECK_FALSE(name->GetOwner().AnyFieldMarked());
  label.SetFieldMode(1);
  CHECK(name->extraWord == 1);
  CHECK(clients.IsMarked());
  label.SetFieldMode(0);
  CHECK(name->extraWord == 0);
  clients.Close();
}

TEST_CASE("A formula that does not compile leaves out its own field alone, and the user is told once") {
  ShopDictionary file;
  file.addFormula("Faulty", "1 +");
  file.addFormula("Lost", "{nowhere.ID}");
  file.addFormula("Page", "PageNumber");
  file.addView("All", {{"Good", {"Name=clients.NAME"}},
                       {"Bad", {"Name=clients.NAME", "Sum=@Faulty", "Id=clients.ID", "Elsewhere=@Lost"}},
                       {"Worse", {"Sum=@Faulty"}},
                       {"Paged", {"Page=@Page"}}});
  const auto catalog = file.writeAndOpen();
  const DictView& all = *catalog->FindViewByName("All");
  const struct {
    const char *table, *fields, *told;
  } tables[] = {
      {"Good", "Name ", ""},
      {"Bad", "Name Id ", "Sum (@Faulty): "},
      {"Worse", "", "Sum (@Faulty): "},
      {"Paged", "", "Page (@Page): Not implemented."}};
  for (const auto& one : tables) {
    CAPTURE(one.table);
    DictStoredTable& table = *all.FindTableByName(one.table);
    if (*one.told) DialogScript::answer(one.told, IDOK);
    for (int i = 0; i < 2; ++i) {
      REQUIRE(table.Open());
      std::string fields;
      for (size_t place = 0; place < table.GetFieldCount(); ++place)
        fields += table.GetField(place).GetName() + " ";
      CHECK(fields == one.fields);
      table.Close();
    }
    CHECK(DialogScript::failures() == "");
  }
}
