// What the tests of table sources share.
#pragma once
#include "database/access/access_fixture.h"
#include "database/sources/file_source.h"
#include "database/sources/server_source.h"
#include "framework/files/memory_file.h"
#include "framework/files/tlv_file.h"
#include "support/linked_tables.h"
#include "support/test_catalog.h"

namespace vr {

// The folder is declared first and so removed last, after the catalog and its sources have gone; a
// derived fixture's own members go before both.
struct SourceTest : AccessTest {
  TestFolder folder;
  std::shared_ptr<DictStoredCatalog> catalog = emptyCatalog();
  SourceTest() { moveCatalogTo(folder / ""); }

  DBTableSourceList& tables() { return catalog->GetPhysicalTables(); }  // A source belongs to these.
  // The file name is appended as it is, so the folder has to end in a slash. Nothing is moved on
  // the disk.
  void moveCatalogTo(const std::string& folderWithSlash) {
    catalog->SetLocation(DBFileLocation::FromPath(folderWithSlash + "shop.dc5"));
  }

  static DBFileSourceSettings fileSettings(std::string path, std::string_view driver = kXBaseDriver) {
    DBFileSourceSettings settings{std::move(path)};
    REQUIRE(DBRegistry().GetDriver(driver, settings.driver) == 0);
    return settings;
  }

  static void describeByDriver(DBTableSource& source) {
    REQUIRE(source.OpenDataFile() == 0);
    REQUIRE(source.LoadFromOpenFile(source.GetOpenHandle()) == 0);
    REQUIRE(source.CloseDataFile() == 0);
  }

  static std::string storedBytesOf(DBTableSource& source) {
    auto bytes = std::make_unique<QMMemFile>();
    // The TLV file takes the memory file over, so this reference holds for as long as that one
    // lives; the bytes are copied out before it goes.
    const QMMemFile& written = *bytes;
    QMTLVDiskFile file(std::move(bytes));
    REQUIRE(source.WriteRecords(file) == 0);
    return written.GetBytes();
  }

  ErrorCode readSource(const std::string& bytes, std::unique_ptr<DBTableSource>& source) {
    // The tag in the first two bytes decides the kind, so there must be at least two bytes and the
    // tag must be a known one.
    source = DBTableSource::Create(*DBTableSource::KindOfTag(valueAs<uint16_t>(bytes.data())), tables());
    std::unique_ptr<QMTLVFile> file;
    REQUIRE(QMOpenMemoryTLVFile(bytes, file) == 0);
    return source->ReadRecords(*file);
  }

  std::unique_ptr<DBTableSource> savedAndRead(DBTableSource& source) {
    std::unique_ptr<DBTableSource> copy;
    REQUIRE(readSource(storedBytesOf(source), copy) == 0);
    // A value that was written but lost in reading shows when the copy is saved again.
    CHECK(storedBytesOf(*copy) == storedBytesOf(source));
    return copy;
  }

  static std::string textOf(DBTableField& field, const std::byte* value) {
    const FieldType type = field.GetPhysFieldInfo().type;
    // Numbers lie in the record multiplied by kNumberScale, and a fraction is cut off here.
    if (type == FieldType::Number) return std::to_string(int(valueAs<double>(value) / kNumberScale));
    if (type == FieldType::Int32s) return std::to_string(valueAs<int32_t>(value));
    if (!IsMemoType(type)) return std::string(valueText(value));
    std::string memo;
    // A memo's slot does not hold the text itself. The owner fetches it, for which its file has to
    // be open for reading.
    REQUIRE(field.GetOwner().FetchMemoField(value, type, memo) == 0);
    return memo;
  }

  // The selected fields of the current record, with "|" behind each and "-" for a null.
  static std::string currentRow(DBTableSource& source) {
    std::string row;
    for (size_t i = 0; i < source.GetFieldCount(); ++i) {
      DBTableField& field = source.GetField(i);
      if (!field.flat.selected) continue;
      std::vector<std::byte> value(field.GetPhysFieldInfo().length);
      uint16_t length = 0;
      REQUIRE(field.GetValue(value, length) == 0);
      row += (length > 0 ? textOf(field, value.data()) : "-") + "|";
    }
    return row;
  }

  static std::string remainingRows(DBTableSource& source) {
    std::string rows;
    for (bool got = true; got;) {
      REQUIRE(source.ReadNextRecord(got) == 0);
      if (got) rows += currentRow(source) + " ";
    }
    return rows;
  }

  // The values of a pass over this field alone.
  static std::string valuesOf(DBTableField& field) {
    // OpenForReading opens the file and begins the pass by itself, so the field's source need not
    // be open or laid out; EndReading closes it again.
    REQUIRE(field.OpenForReading() == 0);
    std::string values;
    std::vector<std::byte> value(field.GetPhysFieldInfo().length);
    for (bool got = true, isNull = false; got;) {
      REQUIRE(field.ReadNextRecord(value, isNull, got) == 0);
      if (got) values += (isNull ? "-" : textOf(field, value.data())) + " ";
    }
    field.EndReading();
    return values;
  }

  static void selectAll(DBTableSource& source) {
    // The record is laid out once the last field is selected; without that step the values cannot
    // be asked for.
    for (size_t i = 0; i < source.GetFieldCount(); ++i) source.SelectFlatField(source.GetField(i));
    REQUIRE(source.LayoutFlatRecord() == 0);
  }
};

}  // namespace vr
