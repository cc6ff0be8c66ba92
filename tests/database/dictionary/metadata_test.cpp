// A dictionary that a component describes.
#include "database/dictionary/metadata_api.h"
#include "platform/com/bstr.h"
#include "platform/com/class_factory.h"
#include "platform/com/safe_array.h"
#include "platform/com/variant.h"
#include "support/dictionary_maker.h"

using namespace vr;

namespace {

using Lines = std::vector<std::string>;
using Properties = TestHostObject::Properties;

VARIANT variantOf(const DictHostObject::Value& value) {
  Variant result;
  if (const auto* number = std::get_if<int32_t>(&value)) result = Variant(*number);
  if (const auto* text = std::get_if<std::string>(&value)) result = Variant(*text);
  if (const auto* texts = std::get_if<Lines>(&value)) {
    const SAFEARRAYBOUND bound{uint32_t(texts->size()), 0};
    result.vt = VT_ARRAY | VT_BSTR;
    result.parray = SafeArrayCreate(VT_BSTR, 1, &bound);
    for (int32_t i = 0; i < int32_t(texts->size()); ++i)
      REQUIRE(SafeArrayPutElement(result.parray, &i, Bstr((*texts)[size_t(i)]).get()) == S_OK);
  }
  const VARIANT handedOver = result;
  VariantInit(&result);
  return handedOver;
}

// Hands out what a test describes.
class ServedObject : public Parts<CCmdTarget, IDictionaryObject> {
 public:
  explicit ServedObject(std::shared_ptr<const DictHostObject> object) : object_(std::move(object)) {}
  HRESULT GetProperty(BSTR name, VARIANT* value) override {
    const auto found = object_->GetProperty(textOf(name));
    if (!found) return E_FAIL;
    *value = variantOf(*found);
    return S_OK;
  }
  HRESULT GetCount(BSTR collection, int32_t* count) override {
    const auto items = object_->GetItems(textOf(collection));
    if (!items) return E_FAIL;
    *count = int32_t(items->size());
    return S_OK;
  }
  HRESULT GetItem(BSTR collection, int32_t index, IDictionaryObject** item) override {
    auto* served = new ServedObject(object_->GetItems(textOf(collection))->at(size_t(index)));
    served->AddRef();
    *item = served;
    return S_OK;
  }

 private:
  const std::shared_ptr<const DictHostObject> object_;
};

std::shared_ptr<TestHostObject> described;
std::string openedPath, openedConnect;

class TestComponent : public Parts<ServedObject, IDictionaryMetadata> {
 public:
  TestComponent() : Parts(described) {}
  HRESULT SetLibrary(BSTR name) override { return textOf(name) == "qzxodbc.dll" ? S_OK : E_FAIL; }
  HRESULT Open(BSTR request, VARIANT connect, VARIANT path, int32_t mode, int16_t* opened) override {
    openedConnect = textOf(connect.bstrVal);
    openedPath = textOf(path.bstrVal);
    *opened = textOf(request) == "MetaDataOpen.xml" && mode == 1 && openedPath != "/none";
    return S_OK;
  }
};
constexpr ClassEntry kClasses[] = {creatable<TestComponent>("Test.DictionaryMetadata", kMetadataClass)};

struct ServedDictionary {
  ServedDictionary() {
    described = std::make_shared<TestHostObject>(Properties{{"version", "1.1B"}});
    described->add("drivers", {{"key", "1"}, {"name", kXBaseDriver}});
    registerClasses(kClasses);
  }
  ~ServedDictionary() {
    revokeClasses(kClasses);
    described = nullptr;
  }
};

// Describes the physical tables of a dictionary's file, and one view over them.
struct DescribedShop : ShopDictionary, ServedDictionary {
  DescribedShop() {
    write();
    described->add("formulas", {{"name", "Etikett"}, {"text", "'Ü-' + {clients.NAME}"}});
    const auto catalog = open();
    for (size_t i = 0; i < catalog->GetPhysicalTables().GetCount(); ++i)
      addTable(catalog->GetPhysicalTables().GetAt(i));
    const Properties link{{"fromTable", "orders"}, {"toTable", "clients"}, {"fromFieldCount", 1},
                          {"indexCount", 1},       {"joinType", "3"},      {"fromFields", Lines{"CLIENT"}},
                          {"indexes", Lines{"ID"}}};
    described->add("links", link);

    described->add("views", {{"name", "Empty"}});
    auto view = described->add("views", {{"name", "Sales"}});
    view->add("links", link);
    view->add("graphics", {{"name", "Logo"}, {"path", "/pictures/logo.bmp"}});
    auto table = view->add("tables", {{"name", "All"}, {"fieldCount", 3}});
    table->add("fields", {{"name", "Number"}, {"table", "orders"}, {"physicalField", "ID"}});
    browseValue = table->add("fields", {{"name", "Name"}, {"table", "clients"}, {"physicalField", "NAME"}})
                      ->add("browseValues", {{"text", "Dürr"}});
    table->add("fields", {{"name", "Etikett"}, {"isFormula", 1}});
  }

  std::shared_ptr<TestHostObject> browseValue;

  static void addTable(DBTableSource& source) {
    REQUIRE(source.LoadFieldsAndIndexes() == 0);
    auto table = described->add("tables", {{"location", "PC_DB://"},
                                           {"name", source.GetTableName()},
                                           {"fileName", source.GetLocation().fileName},
                                           {"folder", source.GetLocation().folder},
                                           {"driverKey", "1"},
                                           {"fieldCount", int32_t(source.GetFieldCount())},
                                           {"indexCount", int32_t(source.GetIndexCount())}});
    for (size_t i = 0; i < source.GetFieldCount(); ++i) {
      const PhysFieldInfo& info = source.GetField(i).GetPhysFieldInfo();
      table->add("fields", {{"name", info.name},
                            {"table", source.GetTableName()},
                            {"valueType", int32_t(info.type)},
                            {"length", info.length},
                            {"driverWord2", info.driverWord2},
                            {"typeWord1", info.typeWord1},
                            {"typeWord2", info.typeWord2},
                            {"keyLength", info.keyLength},
                            {"typeWord4", info.typeWord4}});
    }
    for (size_t i = 0; i < source.GetIndexCount(); ++i) {
      const PhysIndexInfo& info = source.GetIndex(i).GetPhysIndexInfo();
      table->add("indexes", {{"table", source.GetTableName()},
                             {"unique", info.unique},
                             {"keyCount", int32_t(info.keyFields.size())},
                             {"indexType", info.indexType},
                             {"defaultFile", info.defaultFile},
                             {"defaultTag", info.defaultTag},
                             {"fileName", info.fileName},
                             {"tagName", info.tagName},
                             {"caseSensitive", info.caseSensitive},
                             {"ascending", info.ascending},
                             {"field", Lines{source.GetIndex(i).GetDescription()}}});
    }
    source.ReleaseFieldsAndIndexes();
  }
};

}  // namespace

TEST_CASE("A component describes a dictionary that is kept elsewhere") {
  DescribedShop shop;
  std::shared_ptr<DictCatalog> catalog;
  REQUIRE(DictCatalog::OpenFile("/far/shop\nSales", "DSN=far", catalog) == 0);
  CHECK(openedPath == "/far/shop");
  CHECK(openedConnect == "DSN=far");
  CHECK(rowsOf(catalog, *catalog->GetDocument(), "All.Number All.Name All.Etikett") ==
        Lines{"10|Dürr|Ü-Dürr", "11|Abel|Ü-Abel", "12|Dürr|Ü-Dürr", "13||"});
  CHECK(catalog->GetDocument()->FindFieldByQualifiedName("All.Name")->GetBrowseValues() ==
        std::vector{ValueBytes::OfText("Dürr")});
  const auto& stored = dynamic_cast<DictStoredCatalog&>(*catalog);
  CHECK(stored.GetView(0).FindFile(DictView::Graphic, "Logo")->location.GetFullPath() ==
        "/pictures/logo.bmp");

  std::shared_ptr<DictCatalog> second;
  REQUIRE(DictCatalog::OpenFile("/far/shop\nSales", "DSN=far", second) == 0);
  CHECK(second != catalog);

  shop.browseValue->failing = "text";
  REQUIRE(DictCatalog::OpenFile("/far/shop\nSales", "DSN=far", second) == 0);
  CHECK_FALSE(second->GetDocument()->FindFieldByQualifiedName("All.Name"));
}

TEST_CASE("What the component refuses is not opened") {
  DescribedShop shop;
  std::shared_ptr<DictCatalog> catalog;
  CHECK(DictCatalog::OpenFile("/none", "DSN=far", catalog) == error::databaseFileNotFound);
  described->properties["security"] = "Ann";
  CHECK(DictCatalog::OpenFile("/far/shop", "DSN=far", catalog) == error::filePermissionError);
  described->properties["security"] = "";
  described->properties["version"] = "1.2A";
  CHECK(DictCatalog::OpenFile("/far/shop", "DSN=far", catalog) == error::dictionaryIntegrityError);
  described->properties["version"] = "1.1B";
  for (const char* failing : {"version", "tables", "links", "views"}) {
    CAPTURE(failing);
    described->failing = failing;
    CHECK(DictCatalog::OpenFile("/far/shop", "DSN=far", catalog) == error::dictionaryIntegrityError);
  }
  described->failing.clear();
  CHECK(DictCatalog::OpenFile("/far/shop", "DSN=far", catalog) == 0);
  described->add("tables", {{"location", "people"}, {"name", "nowhere"}, {"driverKey", "1"}});
  CHECK(DictCatalog::OpenFile("/far/shop", "DSN=far", catalog) == error::dictionaryIntegrityError);
  revokeClasses(kClasses);
  CHECK(DictCatalog::OpenFile("/far/shop", "DSN=far", catalog) == error::databaseFileNotFound);
}

TEST_CASE("A component describes tables of every kind") {
  const ServedDictionary served;
  described->add("drivers", {{"key", "2"}, {"name", kSqlDriver}, {"server", "Main"}, {"user", "ann"}});
  const auto table = described->add("tables", {{"location", "ODBC://best"},
                                               {"name", "best"},
                                               {"fileName", "dbo.best"},
                                               {"driverKey", "2"},
                                               {"fieldCount", 2},
                                               {"indexCount", 1},
                                               {"parameterCount", 1}});
  table->add("fields", {{"table", "other"}, {"name", "X"}});
  table->add("fields",
             {{"table", "BEST"}, {"name", "ID"}, {"valueType", "6"}, {"length", 8}, {"keyLength", 8}});
  const auto index = table->add("indexes", {{"table", "best"}, {"keyCount", 1}, {"field", Lines{"ID"}}});
  table->add("parameters",
             {{"table", "best"}, {"name", "city"}, {"valueType", "12"}, {"length", 5}, {"value", "Köln"}});
  std::shared_ptr<DictCatalog> catalog;
  const auto open = [&] {
    return DictCatalog::OpenFile("/far/shop", "DSN=far", catalog);
  };

  SUBCASE("a stored procedure") {
    REQUIRE(open() == 0);
    DBTableSource& source = catalog->GetPhysicalTables().GetAt(0);
    for (int time = 0; time < 2; ++time) REQUIRE(source.LoadFieldsAndIndexes() == 0);
    CHECK(source.GetFullPath() == "Main.dbo.best");
    CHECK(source.IsStoredProcedure());
    CHECK(source.GetFieldCount() == 1);
    CHECK(source.GetIndex(0).GetKeyLength() == 8);
    CHECK(source.GetParameterList()->at(0).values.at(0).value == std::string("Köln") + '\0');
  }
  SUBCASE("one with key fields that are no list") {
    index->properties["field"] = "ID";
    REQUIRE(open() == 0);
    CHECK(catalog->GetPhysicalTables().GetAt(0).LoadFieldsAndIndexes() == error::dictionaryIntegrityError);
  }
  SUBCASE("one with a driver that the component does not have") {
    table->properties["driverKey"] = "3";
    CHECK(open() == error::dictionaryIntegrityError);
  }
  SUBCASE("one of which it cannot tell the folder") {
    table->failing = "folder";
    CHECK(open() == error::dictionaryIntegrityError);
  }
  SUBCASE("one of a dictionary file, whose internal alias is no number") {
    table->properties["location"] = "PC_DCT://best";
    table->properties["driverKey"] = "1";
    CHECK(open() == 0);
    table->properties["internalAlias"] = 5;
    CHECK(open() == error::dictionaryIntegrityError);
  }
}
