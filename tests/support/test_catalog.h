// A dictionary without a file, and what an outside component would describe of one. What fails here throws
// the error's chain.
#pragma once
#include <map>

#include "database/dictionary/catalog.h"

namespace vr {

// It has a master view without tables, and lies in no file.
std::shared_ptr<DictStoredCatalog> emptyCatalog();

// Physical tables of our real drivers. Without a location, the table has its alias for a name.
DBTableSource& addFileSource(DBTableSourceList&, const std::string& alias, const std::string& path);
DBTableSource& addServerSource(DBTableSourceList&, const std::string& alias, DBServerLogOn,
                               const std::string& location = {});

struct TestHostObject final : DictHostObject {
  using Properties = std::map<std::string, Value, std::less<>>;
  explicit TestHostObject(Properties properties = {}) : properties(std::move(properties)) {}
  std::shared_ptr<TestHostObject> add(const std::string& collection, Properties);

  std::optional<Value> GetProperty(std::string_view name) const override;
  std::optional<Items> GetItems(std::string_view collection) const override;

  Properties properties;
  std::map<std::string, Items, std::less<>> collections;
  std::string failing;  // The host fails when it is asked for this.
};

}  // namespace vr
