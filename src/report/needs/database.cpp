// A database definition without tables.
#include "report/needs/database.h"

#include <atomic>

namespace vr {
namespace {

// Null until SetFactory is called; Create then makes the base class, which has no tables.
std::atomic<DBDatabaseDefinition::Factory> databaseFactory = nullptr;

}  // namespace

DBDatabaseDefinition::DBDatabaseDefinition() = default;

std::unique_ptr<DBDatabaseDefinition> DBDatabaseDefinition::Create(RDReportDocument& document) {
  // Read once, so that a SetFactory on another thread cannot change it between the test and the
  // call.
  const Factory factory = databaseFactory;
  return factory ? factory(document) : std::make_unique<DBDatabaseDefinition>();
}

DBDatabaseDefinition::Factory DBDatabaseDefinition::SetFactory(Factory factory) {
  return databaseFactory.exchange(factory);
}

ErrorCode DBDatabaseDefinition::GetTables(std::vector<DBTableInfo>& tables) const {
  tables.clear();
  return 0;
}

// Joins "Orders" and "Id" to "Orders.Id", so a derived class that overrides FindQualifiedField
// serves this search too.
ErrorCode DBDatabaseDefinition::FindField(std::string_view table, std::string_view field,
                                          DBFieldHandle& handle) {
  return FindQualifiedField(std::string(table) + "." + std::string(field), handle);
}

ErrorCode DBDatabaseDefinition::FindQualifiedField(std::string_view, DBFieldHandle& handle) {
  // Set despite the error, so the caller does not go on with an old handle.
  handle = kNoFieldHandle;
  return error::notSupported;
}

ErrorCode DBDatabaseDefinition::GetParameters(std::vector<DBParameterInfo>& parameters) const {
  parameters.clear();
  return 0;
}

ErrorCode DBDatabaseDefinition::NeedsVerification(bool& needed) {
  // Asks the virtual HasChanged, which answers false here.
  needed = HasChanged();
  return 0;
}

}  // namespace vr
