#include "database/drivers/info_lib_driver.h"

#include "database/drivers/puppet_fixture.h"
#include "database/drivers/sql_api.h"

using namespace vr;

TEST_CASE_FIXTURE(DriverTest, "The rows of a query are pulled into saved data and read from there") {
  constexpr DriverHandle kQuery = 3, kData = 4;
  const std::string rows[] = {std::string("first\0row", 9), "second row"};
  uint32_t saved = 0;
  SavedDataFieldRecord picture{"Picture", uint16_t(FieldType::Blob), 4, 1};
  const SavedDataFieldRecord own{"", uint16_t(FieldType::Int8u), 1, 0}, *fields[] = {&own, &picture};
  SavedDataInfo info{fields, 2, 5};

  PuppetDriver puppet("x2ltest", {1, 1});
  DEFINE_ENTRY(puppet, info_lib_entry, QueryExecuteSQL,
               [&](auto*, DriverHandle* query, const char* text, DriverMessage) {
                 CHECK(text == std::string("SELECT picture FROM t"));
                 *query = kQuery;
               });
  DEFINE_ENTRY(puppet, info_lib_entry, CreateSavedData,
               [&](DriverHandle query, const char* name, DriverHandle* data, DriverMessage) {
                 CHECK((query == kQuery && name == std::string("rows")));
                 *data = kData;
               });
  DEFINE_ENTRY(puppet, info_lib_entry, ReadNextDynaSetRecord,
               [&](DriverHandle query, DriverHandle data, DriverFlag* added, DriverMessage) {
                 *added = query == kQuery && data == kData && saved < std::size(rows);
                 saved += *added;
               });
  DEFINE_ENTRY(puppet, info_lib_entry, FetchSavedDataInfo,
               [&](const char*, DriverHandle, SavedDataInfo** out, DriverMessage) { *out = &info; });
  DEFINE_ENTRY(puppet, info_lib_entry, GetNRecordsInSavedData,
               [&](const char*, DriverHandle, uint32_t* count, DriverMessage) { *count = saved; });
  DEFINE_ENTRY(puppet, info_lib_entry, ReadSavedData,
               [&](const char*, DriverHandle, uint32_t number, std::byte* record, DriverFlag*,
                   DriverFlag* got, DriverMessage) {
                 std::memcpy(record + picture.offset, &number, sizeof number);
                 *got = 1;
               });
  DEFINE_ENTRY(puppet, info_lib_entry, FetchSDPersistentMemoField,
               [&](DriverHandle, const std::byte* slot, char** memo, DriverMessage) {
                 *memo = newDriverMemo(rows[valueAs<uint32_t>(slot) - 1], FieldType::Blob);
               });
  DEFINE_ENTRY(puppet, info_lib_entry, FreeSDPersistentMemoField,
               [](DriverHandle, char** memo, DriverMessage) { freeDriverText(memo); });
  const auto library = openPuppet<InfoLibDriver>(puppet, DBInfoLibraryName("XQSTEST.DLL"));

  DriverHandle query = 0;
  SavedDataSet data{"rows"};
  SavedDataDescription description;
  REQUIRE(library->QueryExecuteSQL(SQLConnectInfo(), "SELECT picture FROM t", query) == 0);
  REQUIRE(library->CreateSavedData(query, data) == 0);
  REQUIRE(library->FetchSavedDataInfo(data, description) == 0);
  CHECK(puppet.calls() == "QueryExecuteSQL CreateSavedData FetchSavedDataInfo FreeSavedDataInfo");
  for (bool added = true; added;) REQUIRE(library->ReadNextDynaSetRecord(query, data, added) == 0);
  uint32_t count = 0;
  CHECK(library->GetNRecordsInSavedData(data, count) == 0);
  REQUIRE(count == 2);

  const SavedDataField field = description.fields.at(1);
  SavedDataRecord record(description);
  for (uint32_t number = 1; number <= count; ++number) {
    bool got = false;
    std::string bytes;
    CHECK(library->ReadSavedData(data, number, record, got) == 0);
    CHECK(got);
    CHECK(library->FetchSDPersistentMemoField(data, &record.values[field.offset], field.type, bytes) == 0);
    CHECK(bytes == rows[number - 1]);
    CHECK(puppet.calls().ends_with("FreeSDPersistentMemoField"));
  }

  picture.offset = 2;  // Now it ends behind the record.
  CHECK(library->FetchSavedDataInfo(data, description) == error::fileIntegrityError);
  CHECK(library->CloseSavedData(data) == 0);
  CHECK(library->CloseSQLQuery(query) == 0);
  CHECK(puppet.calls() == "FetchSavedDataInfo FreeSavedDataInfo CloseSavedData CloseSQLQuery");
  CHECK(data.handle + query == 0);
}
