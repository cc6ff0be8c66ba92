#include "database/sources/source_fixture.h"
#include "support/hex.h"

using namespace vr;

namespace {

std::string taggedRecord(uint16_t tag, const std::string& data) {
  return TestRow(4).word(0, tag).word(2, uint16_t(data.size())) + data;
}

std::string textRecord(uint16_t tag, const std::string& text) {
  return taggedRecord(tag, text + '\0');
}

// The texts that every kind begins with.
std::string commonRecords(const std::string& driver) {
  return textRecord(0x500C, driver) +
         textRecord(0x5007,
                    "Gr\xF6\xDF"
                    "en") +
         textRecord(0x5009, "sizes.dbf") + textRecord(0x500A, "C:\\data\\") +
         textRecord(0x500B, "..\\data\\") + textRecord(0x5008, "Help");
}

// Field 21 is a number, and index 22 has it as its key.
std::string fieldAndIndexRecords() {
  return taggedRecord(0x5012,
                      bytesOfHex("15 00 00 00 06 00 08 00 01 00 02 00 03 00 04 00 05 00 08 00 07 00")) +
         textRecord(0x5013, "ID") + textRecord(0x5014, "sizes") + textRecord(0x5015, "") +
         taggedRecord(
             0x5016,
             TestRow(84).number(0, 22).number(4, 21).word(68, 1).word(74, 1).word(78, 1).word(82, 9)) +
         textRecord(0x501B, "sizes.mdx") + textRecord(0x501A, "BY_ID") + textRecord(0x5019, "");
}

std::string handMadeSource(DBTableSourceKind kind) {
  const std::string counts = bytesOfHex("14 00 00 00 01 00 03 00 01 00 01 00");
  const std::string container = textRecord(0x500A, "C:\\all\\shop.ddf") + textRecord(0x500B, "..\\all\\");
  const std::string fileHead = taggedRecord(uint16_t(kind), counts) + commonRecords(kXBaseDriver);
  switch (kind) {
    case DBTableSourceKind::File: return fileHead + fieldAndIndexRecords();
    case DBTableSourceKind::Dictionary:
      return fileHead + textRecord(0x500E, "SIZES") + container + fieldAndIndexRecords();
    case DBTableSourceKind::Directory:
      return fileHead + textRecord(0x5039, "ann") + textRecord(0x5011, "Mode=1") + container +
             fieldAndIndexRecords();
    case DBTableSourceKind::Server: break;
  }
  return taggedRecord(0x5006, counts + bytesOfHex("01 00")) + commonRecords(kSqlDriver) +
         textRecord(0x500D, std::string("ODBC\0Main\0shop\0ann", 18)) + fieldAndIndexRecords() +
         taggedRecord(0x501C, TestRow(334)
                                  .number(0, 23)
                                  .word(4, 4)
                                  .word(6, 4)
                                  .number(8, 10)
                                  .word(12, 2)
                                  .text(14, "least")
                                  .number(78, 42));
}

constexpr DBTableSourceKind kEveryKind[] = {DBTableSourceKind::File, DBTableSourceKind::Dictionary,
                                            DBTableSourceKind::Directory, DBTableSourceKind::Server};

// A catalog with table 7, which has the fields ID and NOTE, an index on ID, and on a server one parameter.
struct CatalogSourceTest : SourceTest {
  TestRow table{1298};

  CatalogSourceTest() {
    table.number(0, 7)
        .text(4, "orders")
        .text(68, "Help")
        .text(324, "ann")
        .text(388, "orders.dbf")
        .text(452, "/data/");
    table.text(580, "near/").text(1224, kXBaseDriver).word(1288, 1).word(1292, 1).word(1294, 2).word(1296, 1);
    auto member = [](uint32_t owner, uint32_t id) -> std::string {
      return TestRow(10).number(0, owner).number(4, id);
    };
    catalog.files[DictFile::TableFields].rows = {member(6, 10), member(7, 11), member(7, 12), member(8, 10)};
    catalog.files[DictFile::Fields].rows = {
        TestRow(470).number(0, 10).text(4, "OTHER"),
        TestRow(470).number(0, 12).text(4, "NOTE").word(388, 13).word(390, 6).word(466, 6),
        TestRow(470).number(0, 11).text(4, "ID").word(388, 6).word(390, 8).text(394, "9999").word(466, 8)};
    catalog.files[DictFile::TableIndexes].rows = {member(7, 13)};
    catalog.files[DictFile::Indexes].rows = {
        TestRow(980).number(0, 13).word(516, 1).word(776, 1).text(912, "BY_ID").word(978, 1)};
    catalog.files[DictFile::IndexKeys].rows = {member(13, 11)};
    catalog.files[DictFile::TableParameters].rows = {member(7, 14)};
    catalog.files[DictFile::Parameters].rows = {
        TestRow(405).number(0, 14).text(4, "least").word(68, 4).word(70, 4).number(78, 42)};
    catalog.files[DictFile::LogOns].rows = {
        TestRow(388).number(0, 3).text(4, "Main").text(132, "shop").text(260, "ann\nmore")};
  }

  std::unique_ptr<DBTableSource> fromCatalog() {
    catalog.files[DictFile::Tables].rows = {table};
    auto source = DBTableSource::Create(DBTableSource::KindOfCatalogRecord(table), catalog);
    REQUIRE(source->InitFromCatalogRecord() == 0);
    return source;
  }
};

}  // namespace

TEST_CASE_FIXTURE(SourceTest, "Hand-made records of each kind are read, and written back as they were") {
  for (DBTableSourceKind kind : kEveryKind) {
    CAPTURE(int(kind));
    std::unique_ptr<DBTableSource> source;
    REQUIRE(readSource(handMadeSource(kind), source) == 0);
    CHECK(source->GetKind() == kind);
    CHECK(source->GetID() == 20);
    CHECK(source->GetTableName() == "Größen");
    CHECK(source->GetLocation().relativeFolder == "..\\data\\");
    CHECK(source->GetField(0).Describe() ==
          FieldDescription{"ID", FieldType::Number, 8, "", 2, 3, 4, 5, 8, 7});
    CHECK(source->GetIndex(0).Describe() ==
          IndexDescription{true, {0}, "", 0, 9, false, false, "sizes.mdx", "BY_ID", true, false});
    CHECK(hexOf(storedBytesOf(*source)) == hexOf(handMadeSource(kind)));
    if (auto* dictionary = dynamic_cast<DBDictionaryTableSource*>(source.get())) {
      CHECK(dictionary->Clone(20)->GetServerTableName() == "SIZES");
      CHECK(dictionary->GetDictLocation().fileName == "shop.ddf");
    }
    if (!source->IsServerSource()) continue;
    CHECK(source->GetLogOnInfo().database == "shop");
    CHECK(source->GetParameterList()->at(0).FormatValueText() == "42");
  }
  CHECK(catalog.lastId == 100);
}

TEST_CASE_FIXTURE(SourceTest,
                  "Files count a text's bytes in its code page, and the text has room for them here") {
  const std::string numbers = bytesOfHex("08 00 01 00 02 00 03 00 04 00 05 00 08 00 07 00");
  std::string records = handMadeSource(DBTableSourceKind::File);
  // A text of seven bytes in the place of the number.
  records.replace(records.find(numbers) - 2, numbers.size() + 2,
                  bytesOfHex("0B 00 08 00 01 00 02 00 03 00 04 00 05 00 08 00 07 00"));
  std::unique_ptr<DBTableSource> source;
  REQUIRE(readSource(records, source) == 0);
  CHECK(source->GetField(0).GetPhysFieldInfo().length == 7 * 3 + 1);
  CHECK(source->GetField(0).GetPhysFieldInfo().keyLength == 7 * 3 + 1);
  CHECK(hexOf(storedBytesOf(*source)) == hexOf(records));
}

TEST_CASE_FIXTURE(SourceTest, "Records that are cut, out of order or damaged are refused") {
  std::unique_ptr<DBTableSource> source;
  for (DBTableSourceKind kind : kEveryKind) {
    const std::string whole = handMadeSource(kind);
    for (size_t length = 2; length < whole.size(); ++length)
      CHECK(readSource(whole.substr(0, length), source) != 0);
  }
  const struct {
    const char *old, *changed;
    ErrorCode code;
  } cases[] = {
      {"0C 50", "0D 50", error::invalidTlvRecord},                          // another tag
      {"01 00 00 00 09 00", "11 00 00 00 09 00", error::invalidTlvRecord},  // 17 key fields
      {"17 00 00 00 04 00 04 00", "17 00 00 00 04 00 01 01",
       error::invalidTlvRecord},                                  // a value of 257 bytes
      {"4F 44 42 43 2E", "4E 4F 4E 45 2E", error::notSupported},  // a driver that is missing
  };
  for (const auto& c : cases) {
    CAPTURE(c.changed);
    std::string bytes = handMadeSource(DBTableSourceKind::Server);
    bytes.replace(bytes.find(bytesOfHex(c.old)), bytesOfHex(c.old).size(), bytesOfHex(c.changed));
    CHECK(readSource(bytes, source) == c.code);
  }
}

TEST_CASE_FIXTURE(SourceTest, "The text of a parameter is stored in code page 1252, and no password at all") {
  std::unique_ptr<DBTableSource> source;
  REQUIRE(readSource(handMadeSource(DBTableSourceKind::Server), source) == 0);
  DBTableParameter& city = *dynamic_cast<DBServerTableSource&>(*source).GetParameter(0);
  city.valueType = SQLDataType::VarChar;
  city.value = std::string("Köln") + '\0';
  REQUIRE(source->SetLogOnInfo({{.serverName = "DSN=Shop;PWD=sesame"}}) == 0);
  CHECK(storedBytesOf(*source).find("K\xF6ln") != std::string::npos);
  CHECK(storedBytesOf(*source).find("sesame") == std::string::npos);
  CHECK(savedAndRead(*source)->GetParameterList()->at(0).values.at(0).value == city.value);
}

TEST_CASE_FIXTURE(SourceTest, "What its record has no room for is not written") {
  std::unique_ptr<DBTableSource> source;
  REQUIRE(readSource(handMadeSource(DBTableSourceKind::Server), source) == 0);
  QMTLVDiskFile file(std::make_unique<QMMemFile>());
  DBTableParameter& least = *dynamic_cast<DBServerTableSource&>(*source).GetParameter(0);
  least.value.resize(257);
  CHECK(source->WriteRecords(file) == error::notSupported);
  least.value.resize(256);
  CHECK(source->WriteRecords(file) == 0);
  source->GetIndex(0).GetPhysIndexInfo().keyFields.resize(17, &source->GetField(0));
  CHECK(source->WriteRecords(file) == error::notSupported);
}

TEST_CASE_FIXTURE(CatalogSourceTest,
                  "A source takes its row of the catalog, and its lists when they are needed") {
  const std::unique_ptr<DBTableSource> source = fromCatalog();
  CHECK(source->GetKind() == DBTableSourceKind::File);
  CHECK(source->GetFullPath() == "/data/orders.dbf");
  CHECK(source->GetFieldCount() == 0);
  REQUIRE(source->LoadFieldsAndIndexes() == 0);
  REQUIRE(source->LoadFieldsAndIndexes() == 0);
  REQUIRE(source->GetFieldCount() == 2);
  CHECK(source->FindFieldById(11)->GetPhysFieldInfo().description == "9999");
  CHECK(source->FindFieldByName("NOTE")->GetPhysFieldInfo().length == 10);  // An xBase memo is widened.
  CHECK(source->FindIndexById(13)->GetDescription() == "ID");
  CHECK(catalog.openFiles == 0);
  for (uint32_t left : {1, 0, 0}) CHECK(source->ReleaseFieldsAndIndexes() == left);
}

TEST_CASE_FIXTURE(CatalogSourceTest, "The row tells the kind, and the version where the counts stand") {
  SUBCASE("a dictionary file") {
    table.text(712, "/all/shop.ddf").text(840, "../all/");
    const auto source = fromCatalog();
    CHECK(source->GetServerTableName() == "ann");
    CHECK(dynamic_cast<DBDictionaryTableSource&>(*source).GetDictLocation().relativeFolder == "../all/");
  }
  SUBCASE("a directory") {
    table.text(968, "/all/shop.dir");
    const auto source = fromCatalog();
    CHECK(source->GetLocationPair()->user == "ann");
    CHECK(source->GetLocation().relativeFolder == "");
    CHECK(dynamic_cast<DBDirectoryTableSource&>(*source).GetDirLocation().folder == "/all/");
  }
  SUBCASE("a server") {
    table.number(708, 3).text(1224, kSqlDriver);
    size_t parameterCount = 1;
    SUBCASE("version B") {}
    SUBCASE("version A") {
      catalog.version.letter = 'A';
      table.word(1292, 2).word(1294, 1);
      parameterCount = 0;
    }
    const auto source = savedAndRead(*fromCatalog());
    CHECK(source->GetLogOnInfo().userId == "ann");
    CHECK(source->GetParameterList()->size() == parameterCount);
    CHECK(source->GetField(1).GetPhysFieldInfo().length == 6);
    CHECK(source->GetIndexCount() == 1);
  }
}

TEST_CASE_FIXTURE(CatalogSourceTest, "A catalog that lacks a row leaves the source without lists") {
  for (DictFile file : {DictFile::TableFields, DictFile::Fields, DictFile::TableIndexes, DictFile::Indexes,
                        DictFile::IndexKeys}) {
    CAPTURE(int(file));
    const std::unique_ptr<DBTableSource> source = fromCatalog();
    std::vector<std::string>& rows = catalog.files[file].rows;
    const std::vector<std::string> whole = rows;
    rows[rows.size() / 2].resize(5);
    CHECK(source->LoadFieldsAndIndexes() == error::dictionaryIntegrityError);
    rows.erase(rows.begin() + rows.size() / 2);
    CHECK(source->LoadFieldsAndIndexes() == error::dictionaryIntegrityError);
    QMTLVDiskFile written(std::make_unique<QMMemFile>());
    CHECK(source->WriteRecords(written) == error::dictionaryIntegrityError);
    CHECK(source->GetFieldCount() == 0);
    CHECK(catalog.openFiles == 0);

    rows = whole;
    CHECK(source->LoadFieldsAndIndexes() == 0);
    CHECK(source->GetFieldCount() == 2);
  }
}

TEST_CASE_FIXTURE(SourceTest, "A source is made from what the host describes") {
  catalog.host = std::make_shared<TestHostObject>();
  catalog.host->add("drivers", {{"key", "1"}, {"name", kXBaseDriver}});
  catalog.host->add("drivers", {{"key", "2"}, {"name", kSqlDriver}, {"server", "Main"}, {"user", "ann"}});
  const auto table = catalog.host->add("tables", {{"name", "best"},
                                                  {"fileName", "dbo.best"},
                                                  {"driverKey", "2"},
                                                  {"fieldCount", 2},
                                                  {"indexCount", 1},
                                                  {"parameterCount", 1}});
  table->add("fields", {{"table", "other"}, {"name", "X"}});
  table->add("fields",
             {{"table", "BEST"}, {"name", "ID"}, {"valueType", "6"}, {"length", 8}, {"keyLength", 8}});
  const auto index =
      table->add("indexes", {{"table", "best"}, {"keyCount", 1}, {"field", std::vector<std::string>{"ID"}}});
  table->add("parameters",
             {{"table", "best"}, {"name", "city"}, {"valueType", "12"}, {"length", 5}, {"value", "Köln"}});
  const auto source = DBTableSource::Create(DBTableSource::KindOfName("ODBC"), catalog, 0);

  SUBCASE("whole") {
    REQUIRE(source->InitFromDescription(table) == 0);
    for (int time = 0; time < 2; ++time) REQUIRE(source->LoadFieldsAndIndexes() == 0);
    CHECK(source->GetFullPath() == "Main.dbo.best");
    CHECK(source->IsStoredProcedure());
    CHECK(source->GetFieldCount() == 1);
    CHECK(source->GetIndex(0).GetKeyLength() == 8);
    CHECK(source->GetParameterList()->at(0).values.at(0).value == std::string("Köln") + '\0');
  }
  SUBCASE("with key fields that are no list") {
    index->properties["field"] = "ID";
    REQUIRE(source->InitFromDescription(table) == 0);
    CHECK(source->LoadFieldsAndIndexes() == error::dictionaryIntegrityError);
  }
  SUBCASE("with a driver that the host does not have") {
    table->properties["driverKey"] = "3";
    CHECK(source->InitFromDescription(table) == error::dictionaryIntegrityError);
  }
  SUBCASE("while the host fails") {
    table->failing = "folder";
    CHECK(source->InitFromDescription(table) == error::dictionaryIntegrityError);
  }
  SUBCASE("with a number for an internal alias") {
    table->properties["driverKey"] = "1";
    CHECK(DBTableSource::Create(DBTableSource::KindOfName("PC_DCT"), catalog)->InitFromDescription(table) ==
          0);
    table->properties["internalAlias"] = 5;
    CHECK(DBTableSource::Create(DBTableSource::KindOfName("PC_DCT"), catalog)->InitFromDescription(table) ==
          error::dictionaryIntegrityError);
  }
}
