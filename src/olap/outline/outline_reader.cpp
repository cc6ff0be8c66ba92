/*
 * Asks the servers of cubes about the members of dimensions, keeps the answers in the field
 * descriptions and looks members up there. OpenOutline must succeed first, as the fetches reach
 * the driver through the session it puts into DBOutline. A fetch checks with learnedOf what this
 * session has already told, asks the driver if something is missing, and hands the answer to
 * merge. Readers of one database share its DBOutline, and so the open handle and the list of what
 * was asked. The lookups hold pointers into the descriptions, so ForgetIndexes must follow when
 * members are added or removed.
 */
#include "olap/outline/outline_reader.h"

#include <algorithm>
#include <set>

#include "database/access/table_driver.h"
#include "database/definition/table_drivers.h"
#include "framework/base/text.h"

namespace vr {
namespace {

constexpr std::string_view kGenerationSuffix = ", Gen ";

// A description counts its members in 16 bits, and its pairs of parents and children too.
constexpr size_t kMostMembers = UINT16_MAX;

}  // namespace

std::vector<OlapColumn> OlapColumnsOf(DBTableRecord& table) {
  std::vector<OlapColumn> columns;
  DBFieldRecord* dimension = nullptr;  // The dimension's generations follow it.
  // "Region, Gen 2" is cut at the last ", Gen " to "Region", which must be the dimension before
  // it. A name without the suffix is compared whole.
  for (DBFieldRecord& field : table.fields) {
    // The cube's driver writes the generation's number into the first trailing word; a dimension has 0 there.
    const bool isGeneration =
        field.trailingWords[0] != 0 && dimension &&
        equalInAnyCase(field.name.substr(0, field.name.rfind(kGenerationSuffix)), dimension->name);
    // The first field becomes a dimension whatever its word says, so no column is left with a null
    // dimension.
    if (!isGeneration) dimension = &field;
    // One column for each field, in the table's order: FindOlapColumn uses the field's number as
    // an index here.
    columns.push_back({&table, &field, dimension});
  }
  return columns;
}

ErrorCode FindOlapColumn(DBOpenedDatabase& database, DBFieldHandle handle, OlapColumn& column) {
  const auto field = database.fields.Resolve(handle);
  if (!field || !DBIsCubeTable(*field->table)) return QMSetError(error::notSupported);
  column = OlapColumnsOf(*field->table)[field->number];
  return 0;
}

// ---- What is known

KnownMembers::KnownMembers(const DBFieldRecord& dimension) {
  // The maps point into the dimension's vectors, so this object must not outlive a change to them.
  // try_emplace keeps the first of several equal names.
  for (const MemberDescription& member : dimension.subFields) {
    byName_.try_emplace(lowerText(member.name), &member);
    if (!member.alias.empty()) byAlias_.try_emplace(lowerText(member.alias), &member);
  }
  // A child can stand under several parents; the first pair in the cube's order decides what
  // FindParent answers.
  for (const auto& [parent, child] : dimension.values) parents_.try_emplace(lowerText(child), &parent);
}

template <class T>
static const T* findText(const std::unordered_map<std::string, const T*>& known, std::string_view text) {
  const auto found = known.find(lowerText(text));
  return found == known.end() ? nullptr : found->second;
}

const MemberDescription* KnownMembers::FindByName(std::string_view name) const {
  return findText(byName_, name);
}
const MemberDescription* KnownMembers::FindByAlias(std::string_view alias) const {
  return findText(byAlias_, alias);
}
const MemberDescription* KnownMembers::Find(std::string_view text) const {
  // A name goes before an alias: if "East" is one member's name and another's alias, the first is
  // found.
  const MemberDescription* named = FindByName(text);
  return named ? named : FindByAlias(text);
}
const std::string* KnownMembers::FindParent(std::string_view member) const {
  return findText(parents_, member);
}

DBOutline& DBOutline::Of(DBOpenedDatabase& database) {
  if (!database.outline) database.outline = std::make_shared<DBOutline>();
  return *database.outline;
}

// Needed even where index would compare places: if one of three members is erased and another
// appended, the vector can begin and end where it did, and the old entries would seem good.
void DBOutline::ForgetIndexes() {
  indexed_.clear();
  byName_.clear();
  byAlias_.clear();
  members_.clear();
}

// The descriptions keep their members for now. The next fetch finds no session noted for the
// dimension, and learnedOf then clears them.
void DBOutline::ForgetSessions() {
  learned_.clear();
  ofSessions.clear();
}

bool DBOutline::HasLearnedOf(const DBTableRecord& table) const {
  return std::ranges::any_of(learned_, [&](const auto& one) {
    return one.first.first == table.name && !one.second.session.expired();
  });
}

// Between reads, a verification may give the tables other descriptions. Then they lie elsewhere, and the
// indexes are made anew.
void DBOutline::index(DBOpenedDatabase& database) {
  // Runs at each lookup, but costs only a walk over the fields as long as nothing has moved.
  std::vector<OlapColumn> columns;
  for (const auto& table : database.Connection().Tables())
    if (DBIsCubeTable(*table)) std::ranges::copy(OlapColumnsOf(*table), std::back_inserter(columns));
  std::vector<const void*> places;
  for (const OlapColumn& column : columns) {
    const auto& members = column.field->subFields;
    const auto& pairs = column.dimension->values;
    // Five addresses for each field: the field itself, and the beginning and end of its members
    // and of its dimension's pairs. A vector that has grown in place shows by its end.
    places.insert(places.end(), {column.field, members.data(), members.data() + members.size(), pairs.data(),
                                 pairs.data() + pairs.size()});
  }
  if (places == indexed_) return;
  ForgetIndexes();
  indexed_ = std::move(places);
  for (const OlapColumn& column : columns)
    for (const MemberDescription& member : column.field->subFields) {
      // A dimension stands before its generations, so a member with records in both is found in
      // the dimension.
      byName_.try_emplace(lowerText(member.name), OlapMemberRecord{column, &member});
      if (!member.alias.empty())
        byAlias_.try_emplace(lowerText(member.alias), OlapMemberRecord{column, &member});
    }
}

OlapMemberRecord DBOutline::FindByName(DBOpenedDatabase& database, std::string_view name) {
  index(database);
  const auto found = byName_.find(lowerText(name));
  return found == byName_.end() ? OlapMemberRecord() : found->second;
}

OlapMemberRecord DBOutline::FindByAlias(DBOpenedDatabase& database, std::string_view alias) {
  index(database);
  const auto found = byAlias_.find(lowerText(alias));
  return found == byAlias_.end() ? OlapMemberRecord() : found->second;
}

const KnownMembers& DBOutline::MembersOf(DBOpenedDatabase& database, const DBFieldRecord& dimension) {
  // This comes first because it may clear members_. The reference returned is good until the
  // indexes are next forgotten.
  index(database);
  return members_.try_emplace(&dimension, dimension).first->second;
}

// ---- Reading

ErrorCode OLAPOutlineReader::OpenOutline() {
  if (!database_.options.olapStoreOutline) return QMSetError(error::userCancelled);
  std::shared_ptr<DBSession> session;
  if (auto e = DBReadyTableSession(database_.Connection(), table_, session))
    return QMSetError(error::userCancelled, e);
  // hasOpened_ stays as it is, so a reader that only shares the outline does not close it. The
  // reader that opened it must therefore outlast those that share it.
  if (outline_.handle_ && outline_.session_ == session) return 0;
  // The static_cast in driver() relies on this test.
  if (!dynamic_cast<OlapDriver*>(session->driver.get())) return QMSetError(error::notSupported);
  if (outline_.handle_) return QMSetError(error::notSupported);  // Another server's, whose reader is at work.
  // Must come before the next call, as driver() goes through this session.
  outline_.session_ = std::move(session);
  // `false`: it is not opened for browsing.
  if (auto e = driver().SQLOpenOutline(outline_.session_->connection, outline_.handle_, false)) return e;
  hasOpened_ = true;
  return 0;
}

ErrorCode OLAPOutlineReader::CloseOutline() {
  // A second call, such as the destructor's after an explicit one, does nothing.
  if (!std::exchange(hasOpened_, false)) return 0;
  const ErrorCode result = driver().SQLCloseOutline(outline_.session_->connection, outline_.handle_, false);
  // The handle and session are given up even if closing failed; the session goes last because the
  // driver is reached through it.
  outline_.handle_ = 0;
  outline_.session_.reset();
  return result;
}

// Without one of its own, a field takes the server's first: formulas can ask for aliases in any case.
const std::string& OLAPOutlineReader::aliasTableOf(OlapColumn column) {
  if (!column.field->firstExtraText.empty()) return column.field->firstExtraText;
  // An empty text is an answer too, also after a failure, so the server is asked once for each
  // reader.
  if (!firstAliasTable_) {
    OlapDriver::Names tables;
    if (driver().SQLFetchAliasTables(outline_.session_->connection, tables)) tables.clear();
    firstAliasTable_ = tables.empty() ? "" : tables.front();
  }
  return *firstAliasTable_;
}

// Generations have descriptions of their own for what they select.
void OLAPOutlineReader::forget(OlapColumn column) {
  column.dimension->values.clear();
  for (const OlapColumn& one : OlapColumnsOf(table_)) {
    if (one.dimension != column.dimension) continue;
    // Selected records stay, because the selection is the report's and not something the server
    // told.
    std::erase_if(one.field->subFields, [](const MemberDescription& member) { return !member.selected; });
    // A generation of 0 marks a record as not described, which lets DescribeSelected fill it
    // again.
    for (MemberDescription& member : one.field->subFields) member.generation = 0;
  }
  outline_.ForgetIndexes();
}

DBOutline::Learned& OLAPOutlineReader::learnedOf(OlapColumn column) {
  DBOutline::Learned& learned = outline_.learned_[{table_.name, column.dimension->name}];
  // A new entry has no session, so its lock is null and differs from the open one: a first request
  // also starts with forget.
  const bool isOfSession = learned.session.lock() == outline_.session_;
  if (!isOfSession) forget(column);
  // Without pairs the description is a new one, as after a verification, and has nothing of what was learned.
  if (!isOfSession || column.dimension->values.empty()) learned = {.session = outline_.session_};
  return learned;
}

// The pairs are all that are known, in the cube's order.
ErrorCode OLAPOutlineReader::merge(OlapColumn column, OutlineInfo info) {
  DBFieldRecord& dimension = *column.dimension;
  std::set<std::pair<std::string, std::string>> pairs;
  // Both names count: ("Year", "Q1") and ("year", "q1") are one pair, but "Q1" under another
  // parent is a second one.
  std::erase_if(info.parentsAndChildren, [&](const auto& pair) {
    return !pairs.emplace(lowerText(pair.first), lowerText(pair.second)).second;
  });
  std::set<std::string> names;
  for (const MemberDescription& member : dimension.subFields) names.insert(lowerText(member.name));
  // Members that already have a record keep it, and with it their selection and its code.
  std::erase_if(info.members, [&](const MemberDescription& member) {
    return !names.insert(lowerText(member.name)).second;
  });
  // Tested before anything is changed here. With 65,000 known members, 600 new ones make 65,600,
  // more than 65,535, and the description stays as it was.
  if (std::max(info.members.size() + dimension.subFields.size(), info.parentsAndChildren.size()) >
      kMostMembers)
    return QMSetError(error::notSupported);

  dimension.values = std::move(info.parentsAndChildren);
  for (MemberDescription& member : info.members) {
    member.selected = false;
    dimension.subFields.push_back(std::move(member));
  }
  outline_.ForgetIndexes();
  return 0;
}

ErrorCode OLAPOutlineReader::FetchPartialOutline(OlapColumn column, const std::vector<OlapMember>& requests) {
  DBOutline::Learned& learned = learnedOf(column);
  if (learned.all) return 0;
  std::set<std::pair<std::string, uint16_t>> known;
  for (const OutlineSelection& selection : learned.selections)
    known.emplace(lowerText(selection.member), selection.code);
  // Together with what is known already, as only then all of it comes in the cube's order. So the driver is
  // told below, by an empty list, that nothing is known.
  std::vector<OutlineSelection> wanted = learned.selections;
  // The code is part of the key, so a member asked about with another code is a new request. If
  // "Q1" is known and "q1" and "Q2" come with the same code, the driver is asked for "Q1" and
  // "Q2".
  for (const OlapMember& request : requests)
    if (known.emplace(lowerText(request.name), request.code).second)
      wanted.push_back({request.name, column.dimension->name, request.code});
  if (wanted.size() == learned.selections.size()) return 0;
  OutlineInfo info;
  if (auto e =
          driver().SQLFetchPartialOutlineInfo(outline_.session_->connection, column.GetQualifiedDimension(),
                                              aliasTableOf(column), {}, wanted, info))
    return e;
  if (auto e = merge(column, std::move(info))) return e;
  // Noted only after success, so that a failed request is sent again next time.
  learned.selections = std::move(wanted);
  return 0;
}

ErrorCode OLAPOutlineReader::FetchAllOutlineInfo(OlapColumn column) {
  DBOutline::Learned& learned = learnedOf(column);
  if (learned.all) return 0;
  OutlineInfo info;
  if (auto e = driver().SQLFetchAllOutlineInfo(outline_.session_->connection, column.GetQualifiedDimension(),
                                               aliasTableOf(column), info))
    return e;
  if (auto e = merge(column, std::move(info))) return e;
  learned.all = true;
  return 0;
}

ErrorCode OLAPOutlineReader::LearnAgain(OlapColumn column) {
  // Taking the entry out makes learnedOf treat the dimension as unknown, so that the fetch below
  // really asks the server.
  const auto known = outline_.learned_.extract({table_.name, column.dimension->name});
  if (!known) return 0;
  std::vector<OlapMember> requests;
  for (const OutlineSelection& selection : known.mapped().selections)
    requests.push_back({selection.member, selection.code});
  if (auto e = known.mapped().all ? FetchAllOutlineInfo(column) : FetchPartialOutline(column, requests))
    return e;
  // merge leaves the records of selected members alone, and forget has set their generation to 0,
  // so they need their descriptions filled here.
  for (const OlapColumn& one : OlapColumnsOf(table_))
    if (one.dimension == column.dimension) DescribeSelected(one);
  return 0;
}

// Generations, levels and series have names that are no member's, and so may ancestors.
static bool namesMember(uint16_t code) {
  return code < olapCode::FirstOtherCode || code == olapCode::ChildrenAtGeneration ||
         code == olapCode::DescendantsAtGeneration;
}

void OLAPOutlineReader::DescribeSelected(OlapColumn column) {
  // A record with a generation is skipped; one the driver did not know is asked about again at the
  // next call.
  for (MemberDescription& member : column.field->subFields)
    if (member.selected && member.generation == 0 && namesMember(member.length)) describe(column, member);
}

void OLAPOutlineReader::describe(OlapColumn column, MemberDescription& member) {
  MemberDescription found;
  const QMErrorInfoPtr earlier = QMGetCurrentError();
  if (driver().SQLFetchMemberInfo(outline_.session_->connection, column.GetQualifiedDimension(),
                                  aliasTableOf(column), member.name, found)) {
    // A member the driver does not know is no failure of the caller, so the error from before the
    // call is put back.
    static_cast<void>(QMSetCurrentError(earlier));
    return;
  }
  // The answer replaces the whole record, so the name as selected, the code and the selection are
  // carried over first.
  found.name = member.name;
  found.length = member.length;
  found.selected = member.selected;
  member = std::move(found);
}

}  // namespace vr
