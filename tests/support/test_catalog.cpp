#include "support/test_catalog.h"

#include <stdexcept>

#include "platform/ole/byte_reader.h"

namespace vr {

TestRow& TestRow::word(size_t offset, uint16_t value) {
  return text(offset, {reinterpret_cast<const char*>(&value), sizeof value});
}

TestRow& TestRow::number(size_t offset, uint32_t value) {
  return text(offset, {reinterpret_cast<const char*>(&value), sizeof value});
}

TestRow& TestRow::text(size_t offset, std::string_view bytes) {
  replace(offset, bytes.size(), bytes);
  return *this;
}

bool TestTableFile::GetFirst() {
  current = 0;
  return !rows.empty();
}

bool TestTableFile::Seek(uint32_t id) {
  for (current = 0; current < rows.size(); ++current)
    if (ByteReader(rows[current]).number<uint32_t>() == id) return true;
  return false;
}

std::shared_ptr<TestHostObject> TestHostObject::add(const std::string& collection, Properties values) {
  auto item = std::make_shared<TestHostObject>(std::move(values));
  collections[collection].push_back(item);
  return item;
}

std::optional<DictHostObject::Value> TestHostObject::GetProperty(std::string_view name) const {
  if (name == failing) return {};
  const auto found = properties.find(name);
  return found != properties.end() ? found->second : Value();
}

std::optional<DictHostObject::Items> TestHostObject::GetItems(std::string_view collection) const {
  if (collection == failing) return {};
  const auto found = collections.find(collection);
  return found != collections.end() ? found->second : Items();
}

DBTableSourceList& TestCatalog::GetPhysicalTables() {
  throw std::logic_error("This catalog has no list of tables.");
}

bool TestCatalog::OpenFieldFiles() {
  ++openFiles;
  return true;
}

std::unique_ptr<DictTable> TestCatalog::CreateFormulaTable(std::string_view, std::string_view) {
  throw std::logic_error("This catalog has no formulas.");
}

bool TestCatalog::SetSessionOfSQLTables(DBSessionHandle session, const DBLogOnTexts*) {
  sharedSessions.push_back(session);
  return true;
}

}  // namespace vr
