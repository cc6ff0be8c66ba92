// Favorites, the data sources used last, and their files.
#include "designer/database/explorer/kept_sources.h"

#include <filesystem>

#include "database/drivers/sql_driver.h"
#include "designer/database/explorer/data_source_file.h"
#include "designer/database/explorer/node.h"
#include "framework/app/message.h"
#include "framework/app/module_app.h"
#include "platform/system/file.h"
#include "platform/window/script.h"
#include "support/folder.h"

using namespace vr;

namespace {

// The one text becomes both the node's name and its Server property, so an odd character in it
// reaches the file name, the name line and the property text at once.
std::unique_ptr<ExplorerNode> server(const std::string& name) {
  auto node = std::make_unique<ExplorerNode>(ExplorerNodeKind::Server, name);
  node->SetProperty(ExplorerProperty::DriverName, "XQSODBC.DLL");
  node->SetProperty(ExplorerProperty::Server, name);
  return node;
}

// Takes LoadFavorites or LoadHistory as the loader. The names are joined in the order of the
// children, each with a space behind it, so a comparison also shows a wrong order or an entry too
// many.
std::string namesIn(void (*load)(ExplorerNode&)) {
  ExplorerNode folder(ExplorerNodeKind::Folder);
  load(folder);
  std::string names;
  for (size_t i = 0; i < folder.GetChildCount(); ++i) names += folder.GetChild(i).GetName() + " ";
  return names;
}

// Each case begins without any. An application without names would not keep the list of those used last.
struct KeptSources {
  QMModuleApp app;
  KeptSources() {
    app.registryKey = "Maker";
    app.profileName = "Designer";
    // The history lies in a folder below this one and goes with it. A folder that does not exist
    // yet is no error for remove_all.
    std::filesystem::remove_all(GetDataSourceFolder());
  }
};

}  // namespace

TEST_CASE("The properties of a node as a text") {
  struct {
    const char *text, *server, *user;  // null: there is none
  } constexpr kRows[] = {
      {"Server Type=ODBC - Shop;Server=Shop", "Shop", nullptr},
      {"Table Name=\"x;Server=y\";Server=Shop", "Shop", nullptr},  // a key within a value is none
      {"Server=;User Name=ana", "", "ana"},
      {"Server=\"a=b;c\";User Name=\"say \"hi\"\"", "a=b;c", "say \"hi\""},
      {"Server=first;Other=1;Server=second", "first", nullptr},
      {"Server=\"unfinished", "unfinished", nullptr},
      {"no entry", nullptr, nullptr},
  };
  // Find gives null for a missing key, which has to differ from an empty value: "Server=;User
  // Name=ana" yields "" for the server, while a text without a Server key yields "(none)".
  const auto textOf = [](const std::string* value) {
    return value ? *value : std::string("(none)");
  };
  for (const auto& row : kRows) {
    CAPTURE(row.text);
    const ExplorerProperties properties = ExplorerProperties::FromText(row.text);
    CHECK(textOf(properties.Find(ExplorerProperty::Server)) == (row.server ? row.server : "(none)"));
    CHECK(textOf(properties.Find(ExplorerProperty::UserName)) == (row.user ? row.user : "(none)"));
    // Text written from the properties must read back as the same properties, also where the first
    // text was irregular, such as a value with an open quote or a key given twice.
    CHECK(ExplorerProperties::FromText(properties.GetText()) == properties);
  }
}

TEST_CASE("A data source's file has its texts in their order, and no password") {
  ExplorerNode folder(ExplorerNodeKind::DriverEntry, "More");
  folder.SetProperty(ExplorerProperty::DriverName, "XQSODBC.DLL");
  folder.SetProperty(ExplorerProperty::Server, "far");
  // The node has a server but no driver of its own. The file must therefore take the driver name
  // from the parent, and "near" must win over the parent's "far".
  ExplorerNode& node = folder.AddChild(std::make_unique<ExplorerNode>(ExplorerNodeKind::Server, "Café"));
  node.SetDescription("Our shop");
  node.SetProperty(ExplorerProperty::Server, "near");
  // Both spellings of the password have to go. The braces hold a semicolon, so a cut at the first
  // semicolon would leave "cret}" in the file.
  DBGlobalBuffer connect = DBGlobalBuffer::OfText("DSN=Shop;UID=ana;PWD=secret;Password={se;cret}");
  connect.kind = 7;
  node.SetData(std::make_shared<DBGlobalBuffer>(connect));

  const std::optional<std::string> text = WriteDataSource(node);
  REQUIRE(text);
  CHECK(*text ==
        "[BrenlowSoftwareDataSource]\r\n"
        "; Everything after this line is a Brenlow Software Connection initstring\r\n"
        "Café\r\nOur shop\r\nServer=near;Database DLL Name=XQSODBC.DLL\r\n7\r\nDSN=Shop;UID=ana\r\n0");

  const std::unique_ptr<ExplorerNode> read = ReadDataSource(*text);
  REQUIRE(read);
  // The display name joins name and description, which shows that both lines were read back,
  // accent included.
  CHECK(read->GetDisplayName(2) == "Café [Our shop]");
  CHECK(read->GetData()->Text() == "DSN=Shop;UID=ana");
  CHECK(read->GetData()->kind == 7);
}

TEST_CASE("Files that others have written") {
  // These files use bare line feeds and have nothing but a semicolon on the second line, and both
  // are accepted. The first line must match in letter case, as the row in small letters shows.
  const std::string header = "[BrenlowSoftwareDataSource]\n;\n";
  struct {
    std::string bytes;
    const char* name;  // null: it is no data source
    // True where a connect text follows the line of the kind. A kind alone, as in the row that
    // ends in "1", gives no data, and a kind that is no number, the "x", does not keep the connect
    // text from being read.
    bool hasConnectText = false;
  } const rows[] = {
      {header + "Shop\n\nServer=s", "Shop"},
      {header + "Caf\xE9\r\n\r\nServer=s", "Café"},  // code page 1252
      {header + "Shop\n\nServer=s\n1", "Shop"},
      {header + "Shop\n\nServer=s\nx\nDSN=Shop\n", "Shop", true},
      {header + "\n\nServer=s", nullptr},
      {header + "Shop\n\n", nullptr},
      {"[brenlowsoftwaredatasource]\n;\nShop\n\nServer=s", nullptr},
      {"", nullptr},
  };
  for (const auto& row : rows) {
    CAPTURE(row.bytes);
    const std::unique_ptr<ExplorerNode> node = ReadDataSource(row.bytes);
    REQUIRE((node != nullptr) == (row.name != nullptr));
    if (!node) continue;
    CHECK(node->GetName() == row.name);
    CHECK((node->GetData() != nullptr) == row.hasConnectText);
  }
  // The type is taken from the program's own resources, so the case holds whatever wording they
  // have. It turns the node into a database file.
  const auto document = ReadDataSource(header + "shop.dc5\n\nDirectory=/shop.dc5;Datasource Type=" +
                                       resourceText(textId::dictionaryFilesFolder));
  REQUIRE(document);
  CHECK(document->GetKind() == ExplorerNodeKind::DatabaseFile);
}

TEST_CASE_FIXTURE(KeptSources, "A favorite is kept under its name until it is deleted") {
  CHECK(AddToFavorites(*server("b")));
  CHECK(AddToFavorites(*server("a/b:c")));
  // "b" was added first, so the favorites come back sorted by name and not by age.
  CHECK(namesIn(LoadFavorites) == "a/b:c b ");
  // Characters that cannot stand in a file name become "_". The name shown above still has them,
  // because it is read from the text within the file.
  CHECK(fileExists(GetDataSourceFolder() + "a_b_c.sds"));
  const auto rights = std::filesystem::status(GetDataSourceFolder() + "b.sds").permissions();
  // Compared as a whole and not bit by bit, so a right for the group or for others would fail
  // here.
  CHECK(rights == (std::filesystem::perms::owner_read | std::filesystem::perms::owner_write));

  // The same name with another user is another connection. It must not replace the favorite that
  // is there.
  auto other = server("b");
  other->SetProperty(ExplorerProperty::UserName, "ana");
  // An answer has to be queued before the call that brings up its message. The check of failures()
  // further down covers the four answers together.
  DialogScript::answer("already have a favorite", IDOK);
  CHECK(!AddToFavorites(*other));
  DialogScript::answer("cannot be saved as Favorites", IDOK);
  // The name "b" is still taken, yet the message is the one about the driver, so that test comes
  // before the one for the name.
  other->SetProperty(ExplorerProperty::DriverName, "XQSOLAP.DLL");
  CHECK(!AddToFavorites(*other));
  DialogScript::answer("could not be created", IDOK);
  // The file has one text on each line, so a name with a line break would push the later texts out
  // of their places.
  CHECK(!AddToFavorites(*server("two\nlines")));
  DialogScript::answer("could not be created", IDOK);
  CHECK(!AddToFavorites(*server("a\";b")));  // The form cannot tell where this value ends.
  CHECK(DialogScript::failures() == "");

  // A file that cannot be read is passed over without a message and does not hide the others.
  writeFile(GetDataSourceFolder() + "damaged.sds", "no data source");
  CHECK(namesIn(LoadFavorites) == "a/b:c b ");
  CHECK(DeleteFavorite(*server("b")));
  // The first call has removed the file, so the second finds none and says false.
  CHECK(!DeleteFavorite(*server("b")));
  CHECK(namesIn(LoadFavorites) == "a/b:c ");
}

TEST_CASE_FIXTURE(KeptSources, "The five data sources used last are kept, the newest first") {
  for (const char* name : {"a", "b", "c", "d", "e"}) CHECK(AddToHistory(*server(name)));
  // A source used again moves to the front instead of standing there twice: "e d c b a" becomes "c
  // e d b a".
  CHECK(AddToHistory(*server("c")));
  CHECK(namesIn(LoadHistory) == "c e d b a ");
  CHECK(AddToHistory(*server("f")));  // It takes the file of the oldest.
  CHECK(namesIn(LoadHistory) == "f c e d b ");
  CHECK(filesIn(GetDataSourceFolder() + "History", "*").size() == 5);

  // This is the file of "c", as the next list shows: "c" is gone and the other four keep their
  // order.
  writeFile(GetDataSourceFolder() + "History/DataSource2.sds", "damaged");
  CHECK(namesIn(LoadHistory) == "f e d b ");
  // The damaged file counts as free, so "g" takes its place and "b", the oldest, stays. The folder
  // still has five files and not six.
  CHECK(AddToHistory(*server("g")));
  CHECK(namesIn(LoadHistory) == "g f e d b ");
  CHECK(filesIn(GetDataSourceFolder() + "History", "*").size() == 5);
}
