// What server drivers offer beside the data sources of our own, and what a bridge reaches.
#include "automation/needs/designer.h"
#include "database/access/registry/driver_registry.h"
#include "database/dictionary/metadata_api.h"
#include "designer/database/explorer/bridge_api.h"
#include "designer/database/explorer/session.h"
#include "platform/com/bstr.h"
#include "platform/com/class_factory.h"
#include "platform/com/safe_array.h"
#include "platform/com/variant.h"
#include "support/puppet_driver.h"

using namespace vr;

namespace {

// Looks for the role and not for the title. The role must be among the children of the root, since
// the loop ends only when it is found. Opening the folder fills it, so the caller gets its
// children.
ExplorerNode& openTopFolder(DataExplorerSession& explorer, ExplorerRole role) {
  ExplorerNode* folder = &explorer.GetRoot().GetChild(0);
  for (size_t i = 0; folder->GetRole() != role; ++i) folder = &explorer.GetRoot().GetChild(i);
  CHECK(!explorer.OpenNode(*folder));
  return *folder;
}

// Children that have been filled stand in brackets.
std::string treeOf(const ExplorerNode& parent) {
  std::string text;
  for (size_t i = 0; i < parent.GetChildCount(); ++i) {
    const ExplorerNode& child = parent.GetChild(i);
    text += (i ? ", " : "") + child.GetName();
    // A child that was opened but is empty looks like one that was not opened.
    if (child.GetChildCount()) text += " (" + treeOf(child) + ")";
  }
  return text;
}

// ---- The component of the bridge

bool bridgeIsClosed = false;
// The component is created through its class and the test has no pointer to it, so it reports by
// variables of the file.
std::string openedCatalog;

// One class plays both the catalog and the item within it. A property has the value "Sales"
// whatever its name, so the item appears in the tree under that name.
struct View : Parts<CCmdTarget, IDictionaryObject> {
  HRESULT GetProperty(BSTR, VARIANT* value) override {
    *value = VARIANT();
    value->vt = VT_BSTR;
    value->bstrVal = SysAllocString("Sales");
    return S_OK;
  }
  // One item in "views" and none in any other collection, which gives a catalog exactly one child.
  HRESULT GetCount(BSTR collection, int32_t* count) override {
    *count = textOf(collection) == "views";
    return S_OK;
  }
  HRESULT GetItem(BSTR, int32_t, IDictionaryObject** item) override {
    auto* view = new View;
    // This reference belongs to the caller, who releases it, as COM asks for an object that is
    // handed out.
    view->AddRef();
    *item = view;
    return S_OK;
  }
};

// As a View, the bridge also answers for the catalog that it has opened, so GetCount and GetItem
// above serve the explorer once Open has succeeded.
struct Bridge : Parts<View, IDictionaryMetadata, IDataSourceBridge> {
  HRESULT SetLibrary(BSTR) override { return S_OK; }
  HRESULT Open(BSTR, VARIANT, VARIANT path, int32_t, int16_t* opened) override {
    openedCatalog = textOf(path.bstrVal);
    *opened = 1;
    return S_OK;
  }
  // For "Closed" the call itself succeeds and the failure is told by the error value alone. The
  // explorer has to look at both to arrive at serverNotOpened.
  HRESULT Connect(BSTR source, int32_t* error, VARIANT* connectText) override {
    *error = textOf(source) == "Closed";
    connectText->vt = VT_BSTR;
    connectText->bstrVal = SysAllocString("DSN=" + textOf(source));
    return S_OK;
  }
  // The names come in the wrong order, so that the sorted tree proves the explorer's own sorting.
  // The connect text must be the one that Connect gave for "Shop"; another one makes the call
  // fail.
  HRESULT ListCatalogs(BSTR connectText, int32_t* error, VARIANT* names) override {
    *error = 0;
    // Two elements, counted from 0.
    const SAFEARRAYBOUND bound{2, 0};
    names->vt = VT_ARRAY | VT_BSTR;
    names->parray = SafeArrayCreate(VT_BSTR, 1, &bound);
    int32_t place = 0;
    for (const std::string name : {"second", "first"}) {
      // The Bstr lives just to the end of this statement, which is enough because the array takes
      // a copy of the string.
      if (SafeArrayPutElement(names->parray, &place, Bstr(name).get()) != S_OK) return E_FAIL;
      ++place;
    }
    return textOf(connectText) == "DSN=Shop" ? S_OK : E_FAIL;
  }
  HRESULT Close() override {
    bridgeIsClosed = true;
    return S_OK;
  }
};
constexpr ClassEntry kBridgeClasses[] = {creatable<Bridge>("Test.Bridge", kMetadataClass)};

}  // namespace

TEST_CASE("What other server drivers offer is grouped, and cubes are only for choosing") {
  struct {
    const char* library;
    std::vector<std::string> names;
    // What the folder shows for each task. In "Oracle  (" there are two spaces: the group is named
    // by the text before the bracket, its space included, and treeOf adds " (".
    const char *forAdding, *forChoosing;
  } const rows[] = {
      {"x2stest",
       {"Oracle (b)", "Oracle (a)"},
       "Oracle  (Oracle (a), Oracle (b))",
       "Oracle  (Oracle (a), Oracle (b)), Star schema"},
      {"x2stest", {"Beta", "Alpha"}, "Alpha, Beta", "Alpha, Beta, Star schema"},
      {"x2solapx", {"Cubes", "Cells"}, "...no items found...", "Cells, Cubes, Star schema"},
  };
  CHECK(!DBRegistry().CloseAll());
  for (const auto& row : rows) {
    CAPTURE(std::string(row.library));
    PuppetDriver puppet(row.library, {1, 17});
    // The driver's list of names is replaced by that of the row. The pointers lead into row.names,
    // which outlives the explorers opened below.
    DEFINE_ENTRY(puppet, sql_entry, SQLFetchDatabaseNameVer17,
                 [&](char** names, uint16_t, uint16_t* count, const char*, DriverMessage) {
                   *count = 0;
                   for (const std::string& name : row.names)
                     names[(*count)++] = const_cast<char*>(name.c_str());
                 });
    // Adding comes again after choosing, because the session stays between the scopes: cubes and
    // the star schema that were shown for choosing must be gone from the folder again.
    for (const bool chooseOnly : {false, true, false}) {
      DataExplorerScope explorer({.chooseOnly = chooseOnly});
      CHECK(treeOf(openTopFolder(*explorer, ExplorerRole::MoreDataSources)) ==
            (chooseOnly ? row.forChoosing : row.forAdding));
    }
    // The explorer's session goes before the drivers are closed, and both before the puppet, which
    // ends with this turn of the loop.
    ReleaseDataExplorerSession();
    CHECK(!DBRegistry().CloseAll());  // The next row has another driver.
  }
}

TEST_CASE("A bridge lists the catalogs of a data source, and what is in them") {
  registerClasses(kBridgeClasses);
  {
    DataExplorerScope explorer({.chooseOnly = true});
    ExplorerNode& documents = openTopFolder(*explorer, ExplorerRole::Documents);
    CHECK(documents.GetName() == "Dictionary Files");
    CHECK(treeOf(documents) == "Open Dictionary File, Find Query File, ODBC");

    const auto addSource = [&](const char* name) -> ExplorerNode& {
      // Child 2 is "ODBC", the third name in the list above. The sources are put there by hand, so
      // the case needs no registered ones.
      return documents.GetChild(2).AddChild(
          std::make_unique<ExplorerNode>(ExplorerNodeKind::BridgeSource, name));
    };
    CHECK(explorer->OpenNode(addSource("Closed")) == error::serverNotOpened);
    ExplorerNode& shop = addSource("Shop");
    CHECK(!explorer->OpenNode(shop));
    CHECK(treeOf(shop) == "first, second");
    // Opening a catalog passes its name to Open and then lists its views, here the single "Sales".
    CHECK(!explorer->OpenNode(shop.GetChild(0)));
    CHECK(treeOf(shop) == "first (Sales), second");
    CHECK(openedCatalog == "first");
    // Cleared late, so that the check below sees the Close that comes with the release of the
    // session and not an earlier one.
    bridgeIsClosed = false;
  }
  ReleaseDataExplorerSession();
  CHECK(bridgeIsClosed);
  revokeClasses(kBridgeClasses);
}
