#include "olap/outline/outline_reader.h"

#include <algorithm>
#include <set>

#include "database/access/registry/driver_names.h"
#include "database/access/table_driver.h"
#include "framework/base/text.h"

namespace vr {
namespace {

constexpr std::string_view kGenerationSuffix = ", Gen ";

bool sameName(std::string_view a, std::string_view b) {
  return lowerText(a) == lowerText(b);
}

// A description counts both in 16 bits.
constexpr size_t kMostMembers = UINT16_MAX;

}  // namespace

std::vector<OlapColumn> OlapColumnsOf(DBTableRecord& table) {
  std::vector<OlapColumn> columns;
  DBFieldRecord* dimension = nullptr;  // Its generations follow it.
  for (DBFieldRecord& field : table.fields) {
    const bool isGeneration =
        field.trailingWords[0] != 0 && dimension &&
        sameName(field.name.substr(0, field.name.rfind(kGenerationSuffix)), dimension->name);
    if (!isGeneration) dimension = &field;
    columns.push_back({&table, &field, dimension});
  }
  return columns;
}

ErrorCode FindOlapColumn(DBOpenedDatabase& database, DBFieldHandle handle, OlapColumn& column) {
  const auto field = database.fields.Resolve(handle);
  if (!field || DBDriverFamilyOf(field->table->driverName) != DBDriverFamily::Olap)
    return QMSetError(error::notSupported);
  column = OlapColumnsOf(*field->table)[field->number];
  return 0;
}

// ---- What is known

DBOutline& DBOutline::Of(DBOpenedDatabase& database) {
  if (!database.outline) database.outline = std::make_shared<DBOutline>();
  return *database.outline;
}

void DBOutline::ForgetIndexes() {
  isIndexed_ = false;
  byName_.clear();
  byAlias_.clear();
  parents_.clear();
}

void DBOutline::index(DBOpenedDatabase& database) {
  if (std::exchange(isIndexed_, true)) return;
  for (const auto& table : database.Connection().Tables()) {
    if (DBDriverFamilyOf(table->driverName) != DBDriverFamily::Olap) continue;
    for (const OlapColumn& column : OlapColumnsOf(*table))
      for (const MemberDescription& member : column.field->subFields) {
        byName_.try_emplace(lowerText(member.name), OlapMemberRecord{column, &member});
        if (!member.alias.empty())
          byAlias_.try_emplace(lowerText(member.alias), OlapMemberRecord{column, &member});
      }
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

const std::string* DBOutline::FindParent(const DBFieldRecord& dimension, std::string_view member) {
  const auto [parents, isNew] = parents_.try_emplace(&dimension);
  if (isNew)
    for (const auto& [parent, child] : dimension.values)
      parents->second.try_emplace(lowerText(child), &parent);
  const auto found = parents->second.find(lowerText(member));
  return found == parents->second.end() ? nullptr : found->second;
}

// ---- Reading

ErrorCode OLAPOutlineReader::OpenOutline() {
  if (!database_.options.olapStoreOutline) return QMSetError(error::userCancelled);
  std::shared_ptr<DBSession> session;
  if (auto e = DBReadyTableSession(database_.Connection(), table_, session))
    return QMSetError(error::userCancelled, e);
  if (outline_.handle_ && outline_.session_ == session) return 0;
  if (!dynamic_cast<OlapDriver*>(session->driver.get())) return QMSetError(error::notSupported);
  if (outline_.handle_) return QMSetError(error::notSupported);  // Another server's, whose reader is at work.
  outline_.session_ = std::move(session);
  if (auto e = driver().SQLOpenOutline(outline_.session_->connection, outline_.handle_, false)) return e;
  hasOpened_ = true;
  return 0;
}

ErrorCode OLAPOutlineReader::CloseOutline() {
  if (!std::exchange(hasOpened_, false)) return 0;
  const ErrorCode result = driver().SQLCloseOutline(outline_.session_->connection, outline_.handle_, false);
  outline_.handle_ = 0;
  outline_.session_.reset();
  return result;
}

// Without one of its own, a field takes the server's first: formulas can ask for aliases in any case.
const std::string& OLAPOutlineReader::aliasTableOf(OlapColumn column) {
  if (!column.field->firstExtraText.empty()) return column.field->firstExtraText;
  if (!firstAliasTable_) {
    OlapDriver::Names tables;
    if (driver().SQLFetchAliasTables(outline_.session_->connection, tables)) tables.clear();
    firstAliasTable_ = tables.empty() ? "" : tables.front();
  }
  return *firstAliasTable_;
}

void OLAPOutlineReader::merge(OlapColumn column, OutlineInfo info, bool anew) {
  DBFieldRecord& dimension = *column.dimension;
  if (anew) dimension.values.clear();
  std::set<std::pair<std::string, std::string>> pairs;
  for (const auto& [parent, child] : dimension.values) pairs.emplace(lowerText(parent), lowerText(child));
  for (auto& [parent, child] : info.parentsAndChildren)
    if (pairs.emplace(lowerText(parent), lowerText(child)).second)
      dimension.values.emplace_back(std::move(parent), std::move(child));

  std::set<std::string> names;
  for (const MemberDescription& member : dimension.subFields) names.insert(lowerText(member.name));
  for (MemberDescription& member : info.members)
    if (names.insert(lowerText(member.name)).second) {
      member.selected = false;
      dimension.subFields.push_back(std::move(member));
    }
  outline_.ForgetIndexes();
}

ErrorCode OLAPOutlineReader::FetchPartialOutline(OlapColumn column, const std::vector<OlapMember>& requests) {
  const std::string& dimension = column.dimension->name;
  std::vector<OutlineSelection>& known = outline_.known_[{table_.name, dimension}];
  std::vector<OutlineSelection> wanted;
  for (const OlapMember& request : requests) {
    const auto isThis = [&](const OutlineSelection& other) {
      return sameName(other.member, request.name) && other.code == request.code;
    };
    if (column.dimension->values.empty() || std::ranges::none_of(known, isThis))
      wanted.push_back({request.name, dimension, request.code});
  }
  if (wanted.empty()) return 0;
  OutlineInfo info;
  if (auto e = driver().SQLFetchPartialOutlineInfo(outline_.session_->connection, dimension,
                                                   aliasTableOf(column), known, wanted, info))
    return e;
  if (std::max(info.members.size() + column.dimension->subFields.size(),
               info.parentsAndChildren.size() + column.dimension->values.size()) > kMostMembers)
    return QMSetError(error::notSupported);
  merge(column, std::move(info), /*anew=*/false);
  std::ranges::move(wanted, std::back_inserter(known));
  return 0;
}

ErrorCode OLAPOutlineReader::FetchAllOutlineInfo(OlapColumn column) {
  OutlineInfo info;
  if (auto e = driver().SQLFetchAllOutlineInfo(outline_.session_->connection, column.dimension->name,
                                               aliasTableOf(column), info))
    return e;
  if (info.members.size() + column.dimension->subFields.size() > kMostMembers)
    return QMSetError(error::notSupported);
  merge(column, std::move(info), /*anew=*/true);
  return 0;
}

void OLAPOutlineReader::Describe(OlapColumn column, MemberDescription& member) {
  MemberDescription found;
  const QMErrorInfoPtr earlier = QMGetCurrentError();
  if (driver().SQLFetchMemberInfo(outline_.session_->connection, column.dimension->name, aliasTableOf(column),
                                  member.name, found)) {
    static_cast<void>(QMSetCurrentError(earlier));
    return;
  }
  found.name = member.name;
  found.length = member.length;
  found.selected = member.selected;
  member = std::move(found);
}

}  // namespace vr
