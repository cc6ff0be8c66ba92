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

class MemberOutline;  // olap/values/outline_order.h

// A field of a cube's table. `field` and `dimension` are the same for a dimension.
struct OlapColumn {
  DBTableRecord* table = nullptr;
  DBFieldRecord* field = nullptr;
  DBFieldRecord* dimension = nullptr;
  // The dimension as the server knows it. Its other cubes may have one of the same name: "shop.Sales.Region".
  std::string GetQualifiedDimension() const { return table->location + '.' + dimension->name; }
};
// A handle that names none answers error::notSupported.
ErrorCode FindOlapColumn(DBOpenedDatabase&, DBFieldHandle, OlapColumn&);
std::vector<OlapColumn> OlapColumnsOf(DBTableRecord&);

// Places in DBFieldRecord::leadingWords. The word at OlapIsDimension is not 0 if the field is a dimension.
// From OlapFirstOption on stand the counts of OLAPDatabase::TopN. OlapOptionCount is their number, and no
// place.
enum OlapLeadingWord : uint8_t { OlapIsDimension, OlapFirstOption, OlapOptionCount = 3 };

// Where a member stands.
struct OlapMemberRecord {
  OlapColumn column;
  const MemberDescription* member = nullptr;
  explicit operator bool() const { return member != nullptr; }
};

// The known members of one dimension. It is good until they change.
class KnownMembers {
 public:
  explicit KnownMembers(const DBFieldRecord& dimension);

  // All take any letter case, and answer null for what is unknown. The first one counts.
  const MemberDescription* FindByName(std::string_view) const;
  const MemberDescription* FindByAlias(std::string_view) const;
  const MemberDescription* Find(std::string_view nameOrAlias) const;
  const std::string* FindParent(std::string_view member) const;

 private:
  std::unordered_map<std::string, const MemberDescription*> byName_, byAlias_;  // by small letters
  std::unordered_map<std::string, const std::string*> parents_;
};

// What one opened database knows of the outlines. It is made anew when members change.
class DBOutline {
 public:
  static DBOutline& Of(DBOpenedDatabase&);

  // ---- Looking members up, in any letter case. The first table and field that has one counts.
  OlapMemberRecord FindByName(DBOpenedDatabase&, std::string_view);
  OlapMemberRecord FindByAlias(DBOpenedDatabase&, std::string_view);
  const KnownMembers& MembersOf(DBOpenedDatabase&, const DBFieldRecord& dimension);

  // Whole outlines, of which a report may need each for many cross-tabs. They are good for their session and
  // one read, and stand under the dimension as the server knows it and the alias table.
  struct OfSession {
    std::weak_ptr<DBSession> session;
    std::shared_ptr<const MemberOutline> members;
  };
  std::map<std::pair<std::string, std::string>, OfSession> ofSessions;

  void ForgetIndexes();
  void ForgetSessions();                          // What servers have told is asked again.
  bool HasLearnedOf(const DBTableRecord&) const;  // in a session that is still open

 private:
  friend class OLAPOutlineReader;
  using Index = std::unordered_map<std::string, OlapMemberRecord>;  // by small letters
  void index(DBOpenedDatabase&);

  std::vector<const void*> indexed_;  // where the descriptions lay: if they lie elsewhere, they are new
  Index byName_, byAlias_;
  std::map<const DBFieldRecord*, KnownMembers> members_;

  // The outline that is open, and what was asked about each dimension, by the table's and its name.
  std::shared_ptr<DBSession> session_;
  DriverHandle handle_ = 0;
  struct Learned {
    std::weak_ptr<DBSession> session;
    bool all = false;
    std::vector<OutlineSelection> selections;
  };
  std::map<std::pair<std::string, std::string>, Learned> learned_;
};

// One access. An outline that another reader of the database has opened is shared.
class OLAPOutlineReader {
 public:
  OLAPOutlineReader(DBOpenedDatabase& database, DBTableRecord& table)
      : options_(database.options), database_(database), table_(table), outline_(DBOutline::Of(database)) {}
  ~OLAPOutlineReader() { static_cast<void>(CloseOutline()); }
  OLAPOutlineReader(const OLAPOutlineReader&) = delete;

  // Answers error::userCancelled, of which the user is not told, when the report uses no outline, or when the
  // log-on fails; and error::notSupported for a table that is no cube's.
  ErrorCode OpenOutline();
  ErrorCode CloseOutline();  // if this reader has opened it

  // Learns what the requests are about, unless that is known. Members that they imply get records too. What
  // was learned from another session is forgotten: its cube may have changed since.
  ErrorCode FetchPartialOutline(OlapColumn, const std::vector<OlapMember>& requests);
  ErrorCode FetchAllOutlineInfo(OlapColumn);   // of the whole dimension
  ErrorCode LearnAgain(OlapColumn dimension);  // all that was asked about it
  // Fills the records of the selected members that have no description yet. One that the driver does not know
  // stays as it is.
  void DescribeSelected(OlapColumn);

 private:
  OlapDriver& driver() const { return static_cast<OlapDriver&>(*outline_.session_->driver); }
  const std::string& aliasTableOf(OlapColumn);
  DBOutline::Learned& learnedOf(OlapColumn);
  void forget(OlapColumn);
  ErrorCode merge(OlapColumn, OutlineInfo);
  void describe(OlapColumn, MemberDescription&);

  const DBOptionsScope options_;  // Meanwhile the driver follows the report's options.
  DBOpenedDatabase& database_;
  DBTableRecord& table_;
  DBOutline& outline_;
  bool hasOpened_ = false;
  std::optional<std::string> firstAliasTable_;
};

}  // namespace vr
