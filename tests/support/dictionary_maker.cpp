/*
 * Makes dictionary files for tests. Rows are gathered as text in rows_, by file: adding a physical
 * table describes it and writes its fields and indexes, and views, links and formulas then refer
 * to these by id or name. So tables come first, then views, then write(), which fills in the
 * totals and stores the rows in one of two formats; open() reads the result back. Ids of the
 * things added come from the one counter lastId_, so none is given twice.
 */
#include "support/dictionary_maker.h"

#include <doctest/doctest.h>

#include "database/dictionary/files/table_engine.h"
#include "database/dictionary/files/table_libraries.h"
#include "database/sources/server_source.h"
#include "framework/base/text.h"
#include "framework/compressed_records.h"
#include "framework/files/memory_file.h"
#include "platform/base/text.h"
#include "platform/ole/byte_reader.h"
#include "support/linked_tables.h"
#include "support/xbase_tables.h"

namespace vr {
namespace {

// The view made by the constructor. It gathers every physical table and the links of all views.
constexpr uint32_t kMasterId = 1;

// Dictionaries count the bytes of a text in a code page, and its zero.
uint16_t storedLength(FieldType type, uint16_t length) {
  // Example: a text length of 37 gives 38 / 3 + 1 = 13. Zero stays zero, and other types keep
  // their length.
  return type == FieldType::String && length ? uint16_t((length + 1) / 3 + 1) : length;
}

// The qualified names of "table.field,field".
std::vector<std::string> namesAtLinkEnd(const std::string& text) {
  // Everything up to the dot is put before each name: "orders.ID,CLIENT" gives "orders.ID" and
  // "orders.CLIENT".
  const size_t first = text.find('.') + 1;
  std::vector<std::string> names;
  // For the last name, end is the size of the text, so start moves one past it and the loop stops.
  for (size_t start = first, end = 0; start <= text.size(); start = end + 1) {
    end = std::min(text.find(',', start), text.size());
    names.push_back(text.substr(0, first) + text.substr(start, end - start));
  }
  return names;
}

}  // namespace

// These two rows must stay the first of their files, because write() completes row 0 of both.
DictionaryMaker::DictionaryMaker() {
  add(DictFile::Header, {{"DictName", "Shop"}, {"VerMajor", 1}, {"VerMinor", 1}, {"VerLetter", "B"}});
  add(DictFile::Views, {{"ViewID", kMasterId}});
}

DictionaryMaker::~DictionaryMaker() {
  UnloadLibraries();
}

// Starts the row with a default for every field of the layout, then fills in the named cells.
// Numbers begin as "0" and not as empty text, since they are parsed when the row is stored.
void DictionaryMaker::add(DictFile file, std::initializer_list<Cell> cells) {
  auto& row = rows_[file].emplace_back();
  for (const DictFieldLayout& field : layoutOf(file).fields) row.push_back(field.type == 'N' ? "0" : "");
  for (const Cell& cell : cells) set(file, rows_[file].size() - 1, cell);
}

// Finds the cell by its field's name and replaces the text. A row that does not exist throws.
void DictionaryMaker::set(DictFile file, size_t row, Cell cell) {
  rows_.at(file).at(row).at(layoutOf(file).find(cell.field)) = cell.text;
}

// Removes a row and returns it, so a test can write a dictionary that lacks it. Rows behind it
// move up by one; putBack() with the same index restores the order.
DictionaryMaker::Row DictionaryMaker::takeOut(DictFile file, size_t row) {
  std::vector<Row>& rows = rows_.at(file);
  Row taken = std::move(rows.at(row));
  rows.erase(rows.begin() + ptrdiff_t(row));
  return taken;
}

void DictionaryMaker::putBack(DictFile file, size_t row, const Row& taken) {
  std::vector<Row>& rows = rows_.at(file);
  rows.insert(rows.begin() + ptrdiff_t(row), taken);
}

// Writes a row that says which member belongs to which owner, and at what place. The cells go in
// by position, not by name, so the layouts of these files must begin with owner, member and place.
// Returning the member lets callers pass on a new id in the same expression.
uint32_t DictionaryMaker::addMember(DictFile members, uint32_t owner, uint32_t member, size_t place) {
  rows_[members].push_back({std::to_string(owner), std::to_string(member), std::to_string(place)});
  return member;
}

// Resolves "alias.field" among the tables added so far. The field's case does not matter. An
// unknown name throws, so a mistake in a test shows up at once and not as a wrong id in the file.
DBTableField& DictionaryMaker::physicalField(std::string_view name) const {
  const size_t dot = name.find('.');
  const DBTableSourceList& tables = described_->GetPhysicalTables();
  if (const DBTableSource* table = tables.FindTable(name.substr(0, dot), DBTableSourceList::By::Alias))
    for (size_t i = 0; i < table->GetFieldCount(); ++i)
      if (QMStrCmpI(table->GetField(i).GetName(), name.substr(dot + 1)) == 0) return table->GetField(i);
  throw std::logic_error("no such field: " + std::string(name));
}

// The table is first described in the catalog described_, as later lookups go there; its rows are
// then derived from that description.
void DictionaryMaker::addFile(const std::string& alias, const std::string& path) {
  addSource(addFileSource(described_->GetPhysicalTables(), alias, path), kXBaseDriver);
}

void DictionaryMaker::addServerTable(const std::string& alias, const DBServerLogOn& logOn,
                                     const std::string& location) {
  DBTableSource& table = addServerSource(described_->GetPhysicalTables(), alias, logOn, location);
  // Leaves the new table's row as the last one in Tables. The next line relies on that to add the
  // ServerID, so no other table may be added between them.
  addSource(table, kSqlDriver);
  set(DictFile::Tables, countRows(DictFile::Tables) - 1, {"ServerID", table.GetID()});
  add(DictFile::LogOns, {{"PTableID", table.GetID()},
                         {"ServrName", logOn.serverName},
                         {"DbName", logOn.database},
                         {"UserId", logOn.userId}});
  // The password goes into no row. It is kept here by alias, and open() hands it to the table.
  passwords_[alias] = logOn.password;
}

// Gives ids to the table, its fields and its indexes, in that order, and writes their rows. The
// ids are also set on the described objects, where links and shown fields look them up later.
void DictionaryMaker::addSource(DBTableSource& table, const std::string& driver) {
  const std::string alias = table.GetTableName();
  table.SetID(++lastId_);
  add(DictFile::Tables, {{"PTableID", table.GetID()},
                         {"AliasName", alias},
                         {"LocName", table.GetLocation().fileName},
                         {"AbsLoc", table.GetLocation().folder},
                         {"DbDllName", driver},
                         {"FileType", uint32_t(table.GetTableType())},
                         {"nFields", uint32_t(table.GetFieldCount())},
                         {"nIndexes", uint32_t(table.GetIndexCount())}});
  // Collects the fields in the "name=alias.field" form that addShownTable() takes, so the table
  // can also appear in the master view under its own names.
  ShownTable shown{alias};
  for (size_t i = 0; i < table.GetFieldCount(); ++i) {
    DBTableField& field = table.GetField(i);
    const PhysFieldInfo& info = field.GetPhysFieldInfo();
    // The id has to be set before the rows below, which store it as member and as key.
    field.SetID(++lastId_);
    addMember(DictFile::TableFields, table.GetID(), field.GetID(), i);
    add(DictFile::Fields, {{"PFieldID", field.GetID()},
                           {"FieldName", info.name},
                           {"Prefix", alias},
                           {"ValueType", uint32_t(info.type)},
                           {"NByteFld", storedLength(info.type, info.length)},
                           {"FileType", uint32_t(info.tableType)},
                           {"Alignment", info.driverWord1},
                           {"Sortable", info.driverWord2},
                           {"NtFldType", info.typeWord1},
                           {"NtFldOffs", info.typeWord2},
                           {"NByteNtFld", storedLength(info.type, info.keyLength)},
                           {"NDecPlaces", info.typeWord4}});
    shown.fields.push_back(info.name + "=" + alias + "." + info.name);
  }
  // Comes after the fields, because the keys of an index are stored as ids of fields.
  for (size_t i = 0; i < table.GetIndexCount(); ++i) {
    DBTableIndex& index = table.GetIndex(i);
    const PhysIndexInfo& info = index.GetPhysIndexInfo();
    index.SetID(++lastId_);
    addMember(DictFile::TableIndexes, table.GetID(), index.GetID(), i);
    add(DictFile::Indexes, {{"PIndexID", index.GetID()},
                            {"IsValUniq", info.unique},
                            {"IndexExpr", info.expression},
                            {"NBytesExpr", info.expressionLength},
                            {"NIndexes", uint32_t(info.keyFields.size())},
                            {"IndexType", info.indexType},
                            {"HasDfFile", info.defaultFile},
                            {"HasDfTag", info.defaultTag},
                            {"DfFileName", info.fileName},
                            {"DfTagNam", info.tagName},
                            {"IsCaseSen", info.caseSensitive},
                            {"isAscnding", info.ascending}});
    for (size_t k = 0; k < info.keyFields.size(); ++k)
      addMember(DictFile::IndexKeys, index.GetID(), info.keyFields[k]->GetID(), k);
  }
  // The table's row is still the last one in Tables here, and addParameters() writes its count
  // into that row.
  if (const auto* server = dynamic_cast<const DBServerTableSource*>(&table)) addParameters(*server);
  // masterTables_ serves twice: as the place of this table in the master view, and in write() as
  // the number of its tables.
  addMember(DictFile::ViewTables, kMasterId, addShownTable(shown, table.GetID()), masterTables_++);
}

// Expects the procedure's row to be the last one in Tables, as it sets the count of parameters
// there.
void DictionaryMaker::addParameters(const DBServerTableSource& procedure) {
  for (size_t i = 0; i < procedure.GetParameterCount(); ++i) {
    const DBTableParameter& parameter = *procedure.GetParameter(i);
    // The value type passes through 16 bits before it is widened, so a type of -5 would be stored
    // as 65531 and not as a number that fills 32 bits.
    add(DictFile::Parameters, {{"PParamID", ++lastId_},
                               {"ParamName", parameter.name},
                               {"PValueType", uint32_t(uint16_t(parameter.valueType))},
                               {"Precision", parameter.columnSize},
                               {"Scale", parameter.decimalDigits}});
    // lastId_ is still the id given to the parameter just above.
    addMember(DictFile::TableParameters, procedure.GetID(), lastId_, i);
  }
  set(DictFile::Tables, countRows(DictFile::Tables) - 1,
      {"nParams", uint32_t(procedure.GetParameterCount())});
}

// The name is what a shown field or the start of a link refers to when it is written with an "@".
void DictionaryMaker::addFormula(const std::string& name, const std::string& text) {
  add(DictFile::Formulas, {{"FormName", name}, {"FormText", text}});
}

// Describes a table with all its fields, named in lower case: AMOUNT of orders becomes
// "amount=orders.AMOUNT". Without a name of its own it is shown under the alias. The alias must be
// that of a table already added.
DictionaryMaker::ShownTable DictionaryMaker::allOf(const std::string& alias,
                                                   const std::string& shownName) const {
  ShownTable shown{shownName.empty() ? alias : shownName};
  const DBTableSource* table = described_->GetPhysicalTables().FindTable(alias, DBTableSourceList::By::Alias);
  for (size_t i = 0; i < table->GetFieldCount(); ++i) {
    const std::string name = table->GetField(i).GetName();
    shown.fields.push_back(lowerText(name) + "=" + alias + "." + name);
  }
  return shown;
}

// Writes a table as a view shows it. physicalId is 0 for the tables of a named view, whose fields
// may come from different physical tables.
uint32_t DictionaryMaker::addShownTable(const ShownTable& table, uint32_t physicalId) {
  const uint32_t id = ++lastId_;
  add(DictFile::DictTables, {{"DctTblID", id},
                             {"PTableID", physicalId},
                             {"DctTblName", table.name},
                             {"nFields", uint32_t(table.fields.size())}});
  for (size_t i = 0; i < table.fields.size(); ++i) {
    const size_t equals = table.fields[i].find('=');
    const std::string name = table.fields[i].substr(0, equals), source = table.fields[i].substr(equals + 1);
    // A source is either a field or, after "@", a formula: "Total=orders.AMOUNT" stores the
    // field's id and no formula, "Gross=@Gross" stores id 0 and the name "Gross".
    const bool isFormula = source.starts_with('@');
    const uint32_t field = addMember(DictFile::DictTableFields, id, ++lastId_, i);
    add(DictFile::DictFields, {{"DictFldID", field},
                               {"FieldName", name},
                               {"PFieldID", isFormula ? 0 : physicalField(source).GetID()},
                               {"FormName", isFormula ? source.substr(1) : ""}});
    // Remembered under "table.field", the key by which addBrowseValue() finds the id.
    shownFields_[table.name + "." + name] = field;
  }
  return id;
}

// Writes both ends of the link before the link itself, because its row holds the counts and table
// ids that are found on the way.
uint32_t DictionaryMaker::addLink(const TestLink& link) {
  const uint32_t id = ++lastId_;
  uint32_t fromTable = 0, fieldCount = 0, indexCount = 0, toTable = 0;
  // A formula as the start counts as one field and belongs to no table, so fromTable stays 0.
  if (link.from.starts_with('@')) {
    add(DictFile::LinkFields, {{"DTblLinkID", id}, {"FormName", link.from.substr(1)}});
    fieldCount = 1;
  } else {
    for (const std::string& name : namesAtLinkEnd(link.from)) {
      const DBTableField& from = physicalField(name);
      fromTable = from.GetOwner().GetID();
      add(DictFile::LinkFields, {{"DTblLinkID", id}, {"PFieldID", from.GetID()}, {"FieldN", fieldCount++}});
    }
  }
  for (const std::string& name : namesAtLinkEnd(link.to)) {
    // The target is stored by index, not by field, so every field named here must have an index
    // that can be found by its name. The fields should share one table, as the last one decides
    // toTable.
    const DBTableField& to = physicalField(name);
    toTable = to.GetOwner().GetID();
    addMember(DictFile::LinkIndexes, id, to.GetOwner().FindIndexByKeyNames(to.GetName())->GetID(),
              indexCount++);
  }
  add(DictFile::Links, {{"DLinkID", id},
                        {"FromPTblID", fromTable},
                        {"ToPTblID", toTable},
                        {"LookupType", uint32_t(link.lookup)},
                        {"PartMatch", link.partialMatch},
                        {"JoinType", uint32_t(link.join)},
                        {"NFromFld", fieldCount},
                        {"NIndexes", indexCount}});
  return id;
}

// Adds a named view with its own shown tables and links. The fields and indexes it names must
// belong to tables added before.
void DictionaryMaker::addView(const std::string& name, const std::vector<ShownTable>& tables,
                              const std::vector<TestLink>& links) {
  const uint32_t id = ++lastId_;
  add(DictFile::Views, {{"ViewID", id},
                        {"ViewName", name},
                        {"NTables", uint32_t(tables.size())},
                        {"NLinks", uint32_t(links.size())}});
  ++viewCount_;
  for (size_t i = 0; i < tables.size(); ++i)
    addMember(DictFile::ViewTables, id, addShownTable(tables[i], 0), i);
  for (size_t i = 0; i < links.size(); ++i) {
    // The link's row is written once but listed twice: in this view by its place there, and in the
    // master view, where the places run on from view to view.
    const uint32_t link = addMember(DictFile::ViewLinks, id, addLink(links[i]), i);
    addMember(DictFile::ViewLinks, kMasterId, link, masterLinks_++);
  }
}

// Makes a view called "All" of the tables added so far; tables added later are not in it.
void DictionaryMaker::addViewOfAll(const std::vector<TestLink>& links) {
  std::vector<ShownTable> tables;
  const DBTableSourceList& sources = described_->GetPhysicalTables();
  for (size_t i = 0; i < sources.GetCount(); ++i) tables.push_back(allOf(sources.GetAt(i).GetTableName()));
  addView("All", tables, links);
}

// The field is named as it is shown, such as "Kunden.Name", and must be part of a view already
// added; otherwise at() throws.
void DictionaryMaker::addBrowseValue(const std::string& shownField, const std::string& value) {
  add(DictFile::BrowseValues, {{"BrowseId", shownFields_.at(shownField)}, {"ValueStr", value}});
}

// The rows as they lie in memory.
std::vector<std::string> DictionaryMaker::storedRowsOf(const DictTableLayout& table) const {
  std::vector<std::string> rows;
  const auto made = rows_.find(table.file);
  // A file that got no rows is still written, just without any.
  if (made == rows_.end()) return rows;
  for (const auto& cells : made->second) {
    std::string& row = rows.emplace_back();
    for (size_t i = 0; i < cells.size(); ++i) {
      std::string cell = toCodePage(cells[i]);
      // Numbers are stored in binary in the machine's byte order, so the text of the cell is
      // replaced by the four bytes of its value.
      if (table.fields[i].type == 'N') {
        const auto number = uint32_t(std::stoul(cells[i]));
        cell.assign(reinterpret_cast<const char*>(&number), sizeof number);
      }
      // Pads with zero bytes or cuts to the width of the field. On a little-endian machine a
      // number keeps its low bytes: 300 is 2C 01 00 00 and leaves 2C 01 in a field of two bytes.
      cell.resize(table.fields[i].size);
      row += cell;
    }
  }
  return rows;
}

// The definition of the file, then the rows. Its keys are numbers: of a text, the first four bytes.
std::string DictionaryMaker::btrieveFileOf(const DictTableLayout& table) const {
  constexpr size_t kDefinitionSize = 176;
  constexpr uint16_t kHasNextPart = 0x10;
  // Parameters use a shorter row here than their layout has; the rows are cut to the same size
  // below, so definition and data agree.
  const uint16_t rowSize = table.file == DictFile::Parameters ? kShortParameterRow : table.rowSize();
  std::string bytes;
  // The row size opens the definition, and zeros fill it up to byte 16, where the keys begin.
  appendNumber(bytes, rowSize);
  bytes.resize(16);
  for (const DictTagLayout& tag : table.tags)
    for (const uint8_t field : {tag.first, tag.second}) {
      if (field == DictTagLayout::kNone) continue;
      // A key of two fields takes two entries, and the flag on the first says that another part
      // follows. A key of one field has no flag.
      const bool hasNext = field == tag.first && tag.second != DictTagLayout::kNone;
      // Positions count from 1, so a field at offset 0 is stored as 1.
      appendNumber(bytes, uint16_t(table.offsetOf(field) + 1));
      appendNumber(bytes, std::min<uint16_t>(table.fields[field].size, 4));
      appendNumber(bytes, hasNext ? kHasNextPart : uint16_t(0));
      bytes.resize(bytes.size() + 10);
    }
  // Brings the definition to its fixed size, so that the rows start at byte 176 however many keys
  // there are. Keys that ran past this would be cut off.
  bytes.resize(kDefinitionSize);
  for (const std::string& row : storedRowsOf(table)) bytes += row.substr(0, rowSize);
  return bytes;
}

// Completes the totals, then packs every table into one file of compressed records. It sets the
// totals afresh and uses up no rows, so a test may change something and write again.
void DictionaryMaker::write() {
  set(DictFile::Header, 0, {"DictID", lastId_});
  set(DictFile::Header, 0, {"NViews", uint32_t(viewCount_)});
  set(DictFile::Views, 0, {"NTables", uint32_t(masterTables_)});
  set(DictFile::Views, 0, {"NLinks", uint32_t(masterLinks_)});
  std::unique_ptr<QMTLVFile> records;
  REQUIRE(!QMOpenDiskFile(path, CFile::modeCreate | CFile::modeReadWrite, records));
  // Compresses one whole table file into a record under its tag; a failure ends the test.
  const auto put = [&](uint16_t tag, std::string bytes) {
    QMMemFile file(std::move(bytes));
    REQUIRE(!CompressToRecords(*records, tag, file));
  };
  // The extension of path chooses the format: "dct" gets the tables built by btrieveFileOf(), any
  // other gets tables written by the xBase engine.
  if (hasFileExtension(path, "dct")) {
    // Made for the first such file and kept as long as the maker, so it is still there when open()
    // follows.
    if (!olderTables_) olderTables_ = std::make_unique<OlderTables>();
    for (const DictTableLayout& table : kDictTableLayouts)
      if (!table.onlyXbase()) put(table.dataTag(), btrieveFileOf(table));
  } else {
    // The engine needs real files, so the tables are built in a folder of their own and their
    // bytes are then copied into records.
    const TestFolder tables;
    for (const DictTableLayout& table : kDictTableLayouts) {
      const auto engine = kXbaseTables.makeEngine(table);
      REQUIRE(!engine->Create(tables / table.code + ".dbf"));
      REQUIRE(!engine->Open(tables / table.code + ".dbf", DictAccess::Write));
      for (const std::string& row : storedRowsOf(table)) REQUIRE(!engine->Insert(0, row));
      // Closed before the file is read below, so that what the engine still holds is written out.
      REQUIRE(!engine->Close());
      put(table.dataTag(), readFile(tables / table.code + ".dbf"));
    }
    // A second pass, so the records with the data of all tables stand before those with indexes
    // and memos.
    for (const DictTableLayout& table : kDictTableLayouts) {
      put(table.indexTag(), readFile(tables / table.code + ".mdx"));
      if (table.hasMemo()) put(table.memoTag, readFile(tables / table.code + ".dbt"));
    }
  }
  REQUIRE(!records->Close());
}

// Opens the written file, so write() has to come first. Errors are thrown. The result is null if
// the catalog is of another kind than DictStoredCatalog.
std::shared_ptr<DictStoredCatalog> DictionaryMaker::open(DictSharing sharing) {
  std::shared_ptr<DictCatalog> catalog;
  QMThrowError(DictCatalog::OpenFile(path, "", catalog, sharing));
  // The file has no passwords, so they are set on the opened tables. An alias that the catalog
  // lacks is skipped, which lets a test take a table's row out.
  for (const auto& [alias, password] : passwords_)
    if (DBTableSource* table = catalog->GetPhysicalTables().FindTable(alias, DBTableSourceList::By::Alias))
      QMThrowError(table->SetLogOnInfo({.password = password}));
  return std::dynamic_pointer_cast<DictStoredCatalog>(catalog);
}

// A small shop of two tables with formulas, one view and some browse values. It stops short of
// write(), so a test can still add or change rows.
ShopDictionary::ShopDictionary() {
  // "Dürr" has a letter outside ASCII, so its length in a code page differs from that in UTF-8.
  writeXBaseTable(folder / "clients.dbf",
                  {"ID N(4,0); NAME C(12); REGION C(2)", {"1|Abel|N", "2|Dürr|S", "3|Cruz|N"}});
  // Order 13 names client 9, who does not exist, and client 3 has no order, so the kinds of join
  // give different rows.
  writeXBaseTable(folder / "orders.dbf", {"ID N(4,0); CLIENT N(4,0); AMOUNT N(7,2)",
                                          {"10|2|5.50", "11|1|20", "12|2|0.25", "13|9|7"}});
  addFile("clients", folder / "clients.dbf");
  addFile("orders", folder / "orders.dbf");
  addFormula("Gross", "{orders.AMOUNT} * 2 + {clients.ID}");
  addFormula("Label", "'Ü-' + {clients.NAME}");
  // The shown names differ from the physical ones, and each table has one field that is a formula,
  // so a mix-up of the names would be noticed.
  addView("Sales",
          {{"Kunden", {"Kürzel=clients.ID", "Name=clients.NAME", "Etikett=@Label"}},
           {"Bookings", {"Number=orders.ID", "Total=orders.AMOUNT", "Gross=@Gross"}}},
          {{"orders.CLIENT", "clients.ID"}});
  // The values are neither sorted nor all filled, so a test can tell whether order and the empty
  // one are kept.
  addBrowseValue("Kunden.Name", "Dürr");
  addBrowseValue("Kunden.Name", "");
  addBrowseValue("Kunden.Name", "Abel");
}

// Reads the given columns through the catalog and returns the rows as text. The document is set
// first, and an error from that is thrown before the catalog is used.
std::vector<std::string> rowsOf(const std::shared_ptr<DictCatalog>& catalog, DictDocument& document,
                                std::string_view columns) {
  LinkedTables report;
  QMThrowError(report.database.SetDocument(&document));
  report.database.catalog = catalog;
  report.use(columns);
  return report.rows();
}

}  // namespace vr
