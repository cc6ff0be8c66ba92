// The tables of a report and their connections, as clients see them. Positions count from 1.
#pragma once
#include "automation/database/log_ons.h"
#include "automation/served/served.h"
#include "database/definition/database_definition.h"
#include "framework/base/switch_scope.h"
#include "platform/com/live_objects.h"
#include "served/IDatabase.h"

namespace vr {

class DBDatabaseDefinitionProxy
    : public Faces<DBDatabaseDefinitionProxy, LogOnMembers<ProxyOf<DBDatabaseDefinition>, Need::Ready>,
                   IDatabase> {
 public:
  using Faces::Faces;

  Kept<CCmdTarget> Tables() const;
  Kept<CCmdTarget> Links() const;
  // As CMDatabaseTable::SetDataSource, for the table at that position, or else for the first one.
  Status SetDataSource(Ready, const VARIANT& data, const Matching<int32_t>& tag,
                       const Matching<int32_t>& table);
  Status Verify(Ready);
  // Needs a driver "xqsoledb", which is none of ours: the machine's owner may have installed one.
  Status AddOLEDBSource(Ready, std::string connectText, std::string table);
  // Each is a text, or an object that has it as its ConnectionString and its CommandText.
  Status AddADOCommand(Ready, const VARIANT& connection, const VARIANT& command);
  // Without a dictionary, asking for its location and setting it answer error::noDictionary.
  Result<std::string> DictionaryLocation() const;
  Status SetDictionaryLocation(Ready, const RequiredText&);
  Status ConvertDatabaseDriver(Ready, std::string driver, bool immediately);  // or at the next verification

  // Whoever has seen the first page can change the tables too: the read that waits for the next one ends, and
  // begins anew when that is wanted.
  void EndRead() const;

  // ---- For the tables. All three end undo and redo, and tell the report. The last two also drop its
  // records, which came by other links or from other places.
  void TellTablesChanged() const;
  void TellLinksChanged() const;
  void TellTablesMoved() const;
  // While the answer lives, the user is not asked how new tables are called.
  [[nodiscard]] SwitchScope NameTablesUnasked() const;
  // The name by which a table's location leads to a client's object. It is held until the report closes, or
  // the table that names it goes.
  std::string HoldRecordSet(IUnknown&);
  void ReleaseRecordSets();  // those that no table names

 private:
  std::vector<std::unique_ptr<LiveObject>> recordSets_;
};

}  // namespace vr
