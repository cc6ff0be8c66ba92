#include "support/test_database.h"

namespace vr {

TestDatabase::TestDatabase() {
  auto whole = [](int32_t n) {
    return ValueBytes::Of(n);
  };
  auto small = [](int16_t n) {
    return ValueBytes::Of(n);
  };
  auto amount = [](double hundredths) {
    return ValueBytes::Of(hundredths);
  };
  auto text = ValueBytes::OfText;
  const DateTime when[] = {{QMDateToDayNumber(2001, 1, 15), QMTimeToSeconds(9, 30, 0)},
                           {QMDateToDayNumber(2001, 2, 20), QMTimeToSeconds(14, 5, 30)},
                           {QMDateToDayNumber(2001, 2, 28), QMTimeToSeconds(23, 59, 59)}};
  using enum FieldType;
  add("Orders", "Id", Int32s, {whole(1), whole(2), whole(3)});
  add("Orders", "Amount", Currency, {amount(12050), amount(8000), amount(-1525)});
  add("Orders", "Discount", Number, {amount(10), amount(0), {}});
  add("Orders", "Quantity", Int16s, {small(3), small(1), small(2)});
  add("Orders", "Date", Date, {whole(when[0].day), whole(when[1].day), whole(when[2].day)});
  add("Orders", "Time", Time, {whole(when[0].seconds), whole(when[1].seconds), whole(when[2].seconds)});
  add("Orders", "Stamp", DateTime,
      {ValueBytes::Of(when[0]), ValueBytes::Of(when[1]), ValueBytes::Of(when[2])});
  add("Orders", "Shipped", Boolean, {small(1), small(0), small(1)});
  add("Orders", "Notes", PersistentMemo, {text("rush"), {}, text("")}, 255);
  add("Orders", "Photo", Blob, {{}, {}, {}}, 4);
  add("Customers", "Id", Int32s, {whole(7), whole(7), whole(9)});
  add("Customers", "Name", String, {text("Ana"), text("Ana"), text("Björn")}, 41);
  add("Customers", "Country", String, {text("Chile"), text("Chile"), text("Sweden")}, 16);
}

void TestDatabase::add(std::string table, std::string name, FieldType type, std::vector<ValueBytes> values,
                       uint16_t length) {
  columns.push_back(
      {{std::move(table), std::move(name), type, length ? length : FixedSizeOf(type)}, std::move(values)});
}

TestDatabase::Column* TestDatabase::find(std::string_view qualifiedName) {
  for (Column& c : columns)
    if (!c.gone && fieldNameKey(c.info.tableAlias + "." + c.info.name) == fieldNameKey(qualifiedName))
      return &c;
  return nullptr;
}

TestDatabase::Column& TestDatabase::column(std::string_view qualifiedName) {
  if (Column* c = find(qualifiedName)) return *c;
  throw std::out_of_range(std::string(qualifiedName));
}

void TestDatabase::changeColumn(std::string_view qualifiedName,
                                const std::function<void(DBColumnInfo&)>& change) {
  Column& c = column(qualifiedName);
  const DBColumnInfo before = c.info;
  change(c.info);
  if (listener) listener->OnColumnChanged(handleOf(c), &before, &c.info);
}

void TestDatabase::dropColumn(std::string_view qualifiedName) {
  Column& c = column(qualifiedName);
  if (listener) listener->OnColumnChanged(handleOf(c), &c.info, nullptr);
  c.gone = true;
}

void TestDatabase::renameTable(const std::string& oldName, const std::string& newName) {
  for (Column& c : columns)
    if (c.info.tableAlias == oldName) c.info.tableAlias = newName;
  if (listener) listener->OnTableRenamed(oldName, newName);
}

ErrorCode TestDatabase::GetTables(std::vector<DBTableInfo>& tables) const {
  tables.clear();
  for (const Column& c : columns) {
    if (c.gone) continue;
    if (tables.empty() || tables.back().alias != c.info.tableAlias) tables.push_back({c.info.tableAlias});
    tables.back().columns.push_back(c.info);
  }
  return 0;
}

ErrorCode TestDatabase::FindQualifiedField(std::string_view name, DBFieldHandle& handle) {
  Column* c = find(name);
  handle = c ? handleOf(*c) : kNoFieldHandle;
  return c ? 0 : error::notSupported;
}

ErrorCode TestDatabase::GetColumnInfo(DBFieldHandle handle, DBColumnInfo& info) const {
  if (!has(handle)) return error::notSupported;
  info = columns[handle - 1].info;
  return 0;
}

ErrorCode TestDatabase::WriteColumnReference(DBFieldHandle handle, QMTSLVStream& stream) const {
  return stream.WriteDWord(handle);
}

ErrorCode TestDatabase::ReadColumnReference(DBFieldHandle& handle, QMTSLVStream& stream) {
  if (auto e = stream.ReadDWord(handle)) return e;
  return has(handle) ? 0 : QMSetError(error::notSupported);
}

ErrorCode TestDatabase::ReadArchivedColumnReference(DBFieldHandle& handle, QMArchive& archive) {
  if (auto e = archive.ReadDWord(handle)) return e;
  return has(handle) ? 0 : QMSetError(error::notSupported);
}

ErrorCode TestDatabase::BrowseValues(DBFieldHandle handle, uint32_t,
                                     const std::function<bool(std::string_view)>& visit) {
  if (!has(handle)) return error::notSupported;
  for (const ValueBytes& value : columns[handle - 1].values)
    if (!value.IsNull() && !visit({static_cast<const char*>(value.data()), value.size()})) break;
  return 0;
}

ErrorCode TestDatabase::GetParameters(std::vector<DBParameterInfo>& all) const {
  all = parameters;
  return 0;
}

ErrorCode TestDatabase::CanGroupOnServer(bool& possible) {
  possible = groupsOnServer;
  return 0;
}

ErrorCode TestDatabase::Verify(bool, bool) {
  return pendingChange ? std::exchange(pendingChange, nullptr)() : 0;
}

bool TestDatabase::has(DBFieldHandle handle) const {
  return handle >= 1 && handle <= columns.size() && !columns[handle - 1].gone;
}

void TestDatabase::count(DBFieldHandle handle, CountedAs as, int by) {
  if (has(handle)) (as == CountedAs::Use ? columns[handle - 1].uses : columns[handle - 1].holds) += by;
}

}  // namespace vr
