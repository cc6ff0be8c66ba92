/*
 * Turns the lists that a test fills into the bytes of a query file, as a row of records that each
 * hold a 16-bit tag, a 16-bit length and the data. Tables have to be added first, because columns,
 * links, sorts and filters are looked up in them and an unknown field throws. The records refer to
 * each other by number, so the physical tables, the master view and the query itself take their
 * numbers from separate ranges.
 */
#include "support/query_maker.h"

#include "framework/compressed_records.h"
#include "framework/files/memory_file.h"

namespace vr {
namespace {

// Each physical field is shown by a field of the master view, and may be by one of the query.
constexpr uint32_t kMasterFields = 20000, kOwnFields = 30000, kExpressions = 40000;

// "orders.amount" gives "orders", and a text without a dot comes back whole.
std::string tableOf(const std::string& field) {
  return field.substr(0, field.find('.'));
}

}  // namespace

void QueryMaker::addTable(const std::string& alias, const DBServerLogOn& logOn,
                          const std::string& nameOnServer) {
  DBTableSourceList& tables = described_->GetPhysicalTables();
  DBTableSource& table = addServerSource(tables, alias, logOn, nameOnServer);
  // The count already includes the new table, so the first table is 1000, its fields are 1001 and
  // up, and its indexes go on from there. Fields and indexes together have to stay below 1000 for
  // each table, or they run into the numbers of the next.
  uint32_t id = 1000 * uint32_t(tables.GetCount());
  table.SetID(id);
  for (size_t i = 0; i < table.GetFieldCount(); ++i) table.GetField(i).SetID(++id);
  for (size_t i = 0; i < table.GetIndexCount(); ++i) table.GetIndex(i).SetID(++id);
}

DBTableField& QueryMaker::physical(const std::string& field) {
  DBTableSource* table =
      described_->GetPhysicalTables().FindTable(tableOf(field), DBTableSourceList::By::Alias);
  DBTableField* found = table ? table->FindFieldByName(field.substr(field.find('.') + 1)) : nullptr;
  if (!found) throw std::logic_error("no such field: " + field);
  return *found;
}

// Expressions are searched first, so they win over a field of the same name; the first of them is
// 40000. Physical field 1002 becomes 21002, or 31002 when there is a dictionary. An empty name
// gives 0.
uint32_t QueryMaker::idOf(const std::string& field) {
  for (size_t i = 0; i < expressions.size(); ++i)
    if (expressions[i].first == field) return kExpressions + uint32_t(i);
  if (field.empty()) return 0;
  // A query that is based on a dictionary refers to its own fields.
  return (dictionary.empty() ? kMasterFields : kOwnFields) + physical(field).GetID();
}

// Shows every physical table and field under its own number plus 20000, so field 1001 is 21001.
// The numbers stay below the query's own range, which starts at 30000, for up to nine tables.
void QueryMaker::addMasterView() {
  DBTableSourceList& tables = described_->GetPhysicalTables();
  add(0x5020, uint32_t(1), uint16_t(tables.GetCount()), uint16_t(0), uint16_t(0), uint16_t(0), uint16_t(0));
  add(0x5021, std::string());
  add(0x5022, std::string());
  for (size_t t = 0; t < tables.GetCount(); ++t) {
    const DBTableSource& table = tables.GetAt(t);
    add(0x5023, kMasterFields + table.GetID(), table.GetID(), uint16_t(table.GetFieldCount()));
    add(0x5024, table.GetTableName());
    add(0x5025, std::string());
    for (size_t i = 0; i < table.GetFieldCount(); ++i) {
      const uint32_t id = table.GetField(i).GetID();
      add(0x5026, kMasterFields + id, id, uint16_t(0), uint16_t(0));
      add(0x5029, table.GetField(i).GetName());
      add(0x502A, std::string());
    }
  }
}

// A new table record begins wherever the table differs from that of the column before, but its
// count covers all columns of that table, which is why they must be adjacent. Columns
// orders.customer, orders.amount and items.id give table 30000 with two fields and table 30002
// with one.
void QueryMaker::addOwnTables() {
  for (size_t i = 0; i < columns.size(); ++i) {
    const std::string table = tableOf(columns[i].field);
    if (i == 0 || tableOf(columns[i - 1].field) != table) {
      const auto isSame = [&](const Column& column) {
        return tableOf(column.field) == table;
      };
      add(0x5023, kOwnFields + uint32_t(i), uint32_t(0), uint16_t(std::ranges::count_if(columns, isSame)));
      add(0x5024, table);
      add(0x5025, std::string());
    }
    const DBTableField& field = physical(columns[i].field);
    add(0x5026, kOwnFields + field.GetID(), field.GetID(), columns[i].aggregate, uint16_t(0));
    add(0x5029, field.GetName());
    add(0x502A, std::string());
  }
}

void QueryMaker::addLink(const TestLink& link) {
  const DBTableField &from = physical(link.from), &to = physical(link.to);
  // The link leads to an index and not to the field itself, so the target field needs an index
  // found by its name as the key.
  const DBTableIndex* index = to.GetOwner().FindIndexByKeyNames(to.GetName());
  if (!index) throw std::logic_error("no index: " + link.to);
  std::string members;
  appendNumber(members, from.GetID());
  // The number of the field and that of the index each start a block of 40 bytes, and resizing
  // fills the rest with zeros.
  members.resize(40);
  appendNumber(members, index->GetID());
  members.resize(80);
  std::string data;
  for (const uint32_t id : {uint32_t(700), from.GetOwner().GetID(), to.GetOwner().GetID()})
    appendNumber(data, id);
  data += members;
  for (const uint16_t word :
       {uint16_t(1), uint16_t(1), uint16_t(link.lookup), uint16_t(link.partialMatch), uint16_t(link.join)})
    appendNumber(data, word);
  // This record is put together by hand because add would convert the data to the code page and
  // end it with a zero byte.
  appendNumber(bytes_, uint16_t(0x502B));
  appendNumber(bytes_, uint16_t(data.size()));
  bytes_ += data;
  add(0x502C, std::string());
}

std::string QueryMaker::records() {
  bytes_.clear();
  // The type of each argument sets how many bytes it takes, so the casts here and below are part
  // of the format.
  add(0x5000, uint16_t(1), uint16_t(1), 'B', uint32_t(50000), uint16_t(1));
  add(0x5001, std::string("Shop"));
  add(0x5002, std::string());
  {
    auto memory = std::make_unique<QMMemFile>();
    // The file takes over the memory file, so this reference is good only while the file lives,
    // and the bytes are detached before the block ends.
    QMMemFile& written = *memory;
    QMTLVDiskFile file(std::move(memory));
    for (size_t i = 0; i < described_->GetPhysicalTables().GetCount(); ++i)
      QMThrowError(described_->GetPhysicalTables().GetAt(i).WriteRecords(file));
    bytes_ += written.Detach();
  }
  addMasterView();

  // Counts the places where the table changes, by the same rule as addOwnTables, so that the
  // number agrees with the table records written there.
  size_t tableCount = 0;
  for (size_t i = 0; i < columns.size(); ++i)
    tableCount += i == 0 || tableOf(columns[i - 1].field) != tableOf(columns[i].field);
  add(0x502D, kQueryId, uint16_t(tableCount), uint16_t(0), uint16_t(0), uint16_t(0), uint16_t(links.size()),
      uint16_t(sorts.size()), uint16_t(filters.size()), uint16_t(expressions.size()), option);
  add(0x5021, std::string("Sales"));
  add(0x5022, std::string("What was sold"));
  add(0x503B, std::string(dictionary.empty() ? "00000000" : "dedidovi"));
  addOwnTables();
  for (const TestLink& link : links) addLink(link);
  for (const Sort& sort : sorts) add(0x502F, uint32_t(1), idOf(sort.field), sort.direction, uint16_t(0));
  for (const Filter& filter : filters) {
    add(0x5031, uint32_t(1), idOf(filter.field), filter.condition, uint16_t(1), uint16_t(1),
        uint16_t(filter.values.size()));
    for (const std::string& value : filter.values) add(0x5032, value);
  }
  // The numbers follow from the positions in the list, so the sorts and filters above could
  // already refer to them.
  for (const auto& [name, text] : expressions) {
    add(0x5037, idOf(name), uint16_t(0));
    add(0x5029, name);
    add(0x502A, std::string());
    add(0x5038, text);
  }
  for (const auto& [tag, contents] : dataFiles) {
    auto memory = std::make_unique<QMMemFile>();
    QMMemFile &written = *memory, source(contents);
    QMTLVDiskFile file(std::move(memory));
    QMThrowError(CompressToRecords(file, tag, source));
    bytes_ += written.Detach();
  }
  if (!sqlText.empty()) add(0x5036, sqlText);
  if (ownLogOn) add(0x500D, ownLogOn->serverName, ownLogOn->database, ownLogOn->userId, ownLogOn->password);
  add(0x503D, std::string("Sales"));
  if (!dictionary.empty()) {
    add(0x503E, std::string());
    add(0x503F, dictionary);
  }
  for (const Parameter& parameter : parameters) {
    // Each text takes exactly 256 bytes, filled up with zeros or cut off. With the three words
    // before them, the data is always 6 + 4 * 256 = 1030 bytes long.
    const auto room = [](std::string text) {
      text.resize(256);
      return text;
    };
    std::string data;
    for (const uint16_t word :
         {uint16_t(!parameter.defaultBytes.empty()), uint16_t(0), uint16_t(parameter.type)})
      appendNumber(data, word);
    data += room(toCodePage(parameter.name)) + room("Which?") + room(parameter.defaultBytes) + room("");
    appendNumber(bytes_, uint16_t(0x1042));
    appendNumber(bytes_, uint16_t(data.size()));
    bytes_ += data;
  }
  add(0x5043, uint16_t(1));
  add(0x5044, uint16_t(0));
  return bytes_;
}

void QueryMaker::write() {
  writeFile(path, records());
}

// Reads what write has put at the path, so that has to come first. The result is null if the
// catalog is of another kind.
std::shared_ptr<DictStoredCatalog> QueryMaker::open() {
  std::shared_ptr<DictCatalog> catalog;
  QMThrowError(DictCatalog::OpenFile(path, "", catalog));
  return std::dynamic_pointer_cast<DictStoredCatalog>(catalog);
}

}  // namespace vr
