// The links between a report's tables.
#pragma once
#include "automation/database/tables.h"
#include "database/definition/link_info.h"
#include "served/ITableLink.h"
#include "served/ITableLinks.h"

namespace vr {

// A link as it was when the client got it.
class CMTableLink : public AboutDatabase<Faces<CMTableLink, ServedWrapper, ITableLink>> {
 public:
  CMTableLink(DBDatabaseDefinition& database, DBLinkInfo link)
      : AboutDatabase(database), link_(std::move(link)) {}

  Kept<CMDatabaseTable> SourceTable() const { return makeKept<CMDatabaseTable>(database(), link_.fromTable); }
  Kept<CMDatabaseTable> DestinationTable() const {
    return makeKept<CMDatabaseTable>(database(), link_.toTable);
  }
  // Clients' numbers of both types are one higher than the engine's.
  VRLinkJoinType JoinType() const { return VRLinkJoinType(int32_t(link_.joinType) + 1); }
  VRLinkLookUpType LookupType() const { return VRLinkLookUpType(int32_t(link_.lookupType) + 1); }
  bool PartialMatchEnabled() const { return link_.partialMatch; }
  int16_t IndexUsed() const { return link_.index ? int16_t(*link_.index) : -1; }  // -1: none
  Kept<CCmdTarget> SourceFields() const;
  Kept<CCmdTarget> DestinationFields() const;

 private:
  const DBLinkInfo link_;
};

class CMTableLinks : public AboutDatabase<Collection<CMTableLinks, ITableLinks>> {
 public:
  using AboutDatabase::AboutDatabase;

  int32_t Count() const { return database().GetLinkCount(); }
  Result<Kept<CMTableLink>> Item(int32_t index) const;
  // Fields are one, or an array of them: positions in their table, objects, or names as formulas write them.
  // What a list names and the table lacks answers DISP_E_PARAMNOTFOUND, all else that is no such field
  // E_INVALIDARG. Where the two tables are linked already, columns that their link lacks are added to it.
  Result<Kept<CMTableLink>> Add(Ready, IDatabaseTable* from, IDatabaseTable* to, const VARIANT& fromFields,
                                const VARIANT& toFields, VRLinkJoinType, VRLinkLookUpType, bool partialMatch,
                                int16_t index);
  Status Delete(Ready, int32_t index);

 private:
  uint16_t placeOf(IDatabaseTable*) const;
};

}  // namespace vr
