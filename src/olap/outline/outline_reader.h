// Access to the outlines of a report's cubes, through the driver of their tables.
//
// What is learned of members stays in the description of the dimension's field: its member records
// (subFields), and pairs of parents and children (values). A record's length is the code of its selection.
// The field of a generation, "Region, Gen 2", has only records of its own selection; the rest is that of its
// dimension.
#pragma once
#include <map>
#include <unordered_map>

#include "database/access/opened_database.h"
#include "database/access/registry/session.h"
#include "database/drivers/olap_driver.h"
#include "report/needs/olap_member_api.h"

namespace vr {

// A field of a cube's table. `field` and `dimension` are the same for a dimension.
struct OlapColumn {
  DBTableRecord* table = nullptr;
  DBFieldRecord* field = nullptr;
  DBFieldRecord* dimension = nullptr;
};
// A handle that names none answers error::notSupported.
ErrorCode FindOlapColumn(DBOpenedDatabase&, DBFieldHandle, OlapColumn&);
std::vector<OlapColumn> OlapColumnsOf(DBTableRecord&);

// The words of a field's description that reports use.
enum OlapLeadingWord : uint8_t { OlapIsDimension, OlapFirstOption, OlapOptionCount = 3 };

// Where a member stands.
struct OlapMemberRecord {
  OlapColumn column;
  const MemberDescription* member = nullptr;
  explicit operator bool() const { return member != nullptr; }
};

// What one opened database knows of the outlines. It is made anew when members change.
class DBOutline {
 public:
  static DBOutline& Of(DBOpenedDatabase&);

  // ---- Looking members up, in any letter case. The first table and field that has one counts.
  OlapMemberRecord FindByName(DBOpenedDatabase&, std::string_view);
  OlapMemberRecord FindByAlias(DBOpenedDatabase&, std::string_view);
  // The first parent of the member in its dimension's pairs; null when there is none.
  const std::string* FindParent(const DBFieldRecord& dimension, std::string_view member);
  void ForgetIndexes();

 private:
  friend class OLAPOutlineReader;
  using Index = std::unordered_map<std::string, OlapMemberRecord>;  // by small letters
  void index(DBOpenedDatabase&);

  bool isIndexed_ = false;
  Index byName_, byAlias_;
  std::map<const DBFieldRecord*, std::unordered_map<std::string, const std::string*>> parents_;

  // The outline that is open, and what the engine has asked of each dimension, by the table's and its name.
  std::shared_ptr<DBSession> session_;
  DriverHandle handle_ = 0;
  std::map<std::pair<std::string, std::string>, std::vector<OutlineSelection>> known_;
};

// One access. An outline that another reader of the database has opened is shared.
class OLAPOutlineReader {
 public:
  OLAPOutlineReader(DBOpenedDatabase& database, DBTableRecord& table)
      : database_(database), table_(table), outline_(DBOutline::Of(database)) {}
  ~OLAPOutlineReader() { static_cast<void>(CloseOutline()); }
  OLAPOutlineReader(const OLAPOutlineReader&) = delete;

  // Answers error::userCancelled when the report uses no outline, or when the log-on fails, and
  // error::notSupported for a table that is no cube's.
  ErrorCode OpenOutline();
  ErrorCode CloseOutline();  // if this reader has opened it

  // Learns what the requests are about, unless that is known. Members that they imply get records too.
  ErrorCode FetchPartialOutline(OlapColumn, const std::vector<OlapMember>& requests);
  ErrorCode FetchAllOutlineInfo(OlapColumn);  // of the whole dimension
  // Fills the record of a member by its name. One that the driver does not know stays as it is.
  void Describe(OlapColumn, MemberDescription&);

 private:
  OlapDriver& driver() const { return static_cast<OlapDriver&>(*outline_.session_->driver); }
  const std::string& aliasTableOf(OlapColumn);
  void merge(OlapColumn, OutlineInfo, bool anew);

  DBOpenedDatabase& database_;
  DBTableRecord& table_;
  DBOutline& outline_;
  bool hasOpened_ = false;
  std::optional<std::string> firstAliasTable_;
};

}  // namespace vr
