/*
 * Tests that data files become tables of a dictionary's master view, first through the controller
 * that opens one file at a time, then by adding opened tables together with links between them. A
 * DictionaryMaker writes the dictionary into a folder and opens it. Dialogs are answered from a
 * queue, so a script must be queued before the call that shows its dialog, and failures() must be
 * empty afterwards.
 */
#include "designer/fields/add_tables.h"
#include "designer/fields/dictionary_tables.h"
#include "dialogs/input.h"
#include "framework/options/options_store.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/dictionary_maker.h"
#include "support/xbase_tables.h"

using namespace vr;

TEST_CASE("Tables of files come into a dictionary, under names that are free") {
  DictionaryMaker file;
  const std::string path = file.folder / "people.dbf";
  writeXBaseTable(path, {"ID N(4,0); NAME C(10)", {"1|Ann"}});
  file.addFile("people", path);
  file.addView("Staff", {{"Staff", {"Number=people.ID"}}});
  const auto catalog = file.writeAndOpen();
  DictView& master = catalog->GetMasterView();
  VAddTableController tables(*catalog, master);
  CHECK(tables.CanAdd());
  CHECK(!VAddTableController(*catalog, catalog->GetView(0)).CanAdd());

  DialogScript(textPrompt::kTemplate)
      .setText(textPrompt::kText, "staff")
      .step("look", looksRight())
      .press(IDOK)
      .queue();
  CHECK(tables.OpenFile(path));
  CHECK(GetReportDirectory() == file.folder / "");
  REQUIRE(master.GetOwnTableCount() == 2);
  CHECK(master.GetOwnTable(1).GetName() == "staff");
  CHECK(master.GetOwnTable(1).GetPhysicalTable()->GetTableName() == "staff");

  // OpenFile answers true for a cancelled name as well, so only the counts tell that nothing came
  // in: both stay at 2.
  DialogScript(textPrompt::kTemplate).press(IDCANCEL).queue();
  CHECK(tables.OpenFile(path));
  CHECK(master.GetOwnTableCount() == 2);
  CHECK(catalog->GetPhysicalTables().GetCount() == 2);
  CHECK(DialogScript::failures() == "");

  const std::string ofQuarter = file.folder / "@2026.q1.dbf";
  writeFile(ofQuarter, readFile(path));
  // No prompt is queued here, because the name is free once "@" and "." have become "_" and the
  // ending is gone.
  CHECK(tables.OpenFile(ofQuarter));
  CHECK(master.GetOwnTable(2).GetName() == "_2026_q1");  // A formula could not say the file's own name.

  constexpr DBSessionHandle kEnded = 4711;
  DialogScript::answer("Server has not yet been opened.", IDOK);
  CHECK_FALSE(tables.OpenTable("orders", TableKind::Recurring, kEnded));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Links come with their tables") {
  DictionaryMaker file;
  const auto catalog = file.writeAndOpen();
  DictView& master = catalog->GetMasterView();
  DBAddedSources added;
  for (const char* name : {"orders", "people", "orders"}) {
    const std::string path = file.folder / (std::string(name) + ".dbf");
    writeXBaseTable(path, {"ID N(4,0); NAME C(10)", {"1|Ann"}});
    REQUIRE(catalog->GetPhysicalTables().DBPromptAndOpenDataFile({.path = path}, added) == 0);
  }
  // {1} picks the second column, NAME, by its index. When the third table is refused its link to
  // people goes too, so one link of the two is left.
  added.links = {{added.tables[0], added.tables[1], {1}, 0}, {added.tables[2], added.tables[1], {0}, 0}};
  DialogScript(textPrompt::kTemplate).press(IDCANCEL).queue();  // for the third, whose name is taken
  addSourcesToView(nullptr, *catalog, master, added);
  CHECK(DialogScript::failures() == "");
  CHECK(master.GetOwnTableCount() == 2);
  REQUIRE(master.AsDocument().GetLinkCount() == 1);
  const DictLink& link = master.AsDocument().GetLink(0);
  CHECK((link.GetFromTable() == &master.GetOwnTable(0) && link.GetToTable() == &master.GetOwnTable(1)));
  CHECK(link.GetFromFieldArray()[0]->GetName() == "NAME");
}
