// How the field manager's fields come and go.
#include "report/fields/field_manager.h"

#include "database/definition/database_definition.h"
#include "platform/base/enum_size.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/database_field.h"
#include "report/fields/formula_field.h"
#include "report/fields/parameter_field.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"

namespace vr {
namespace {

// Older programs left copies of the record selection among the formulas. Loading a report empties them.
constexpr std::string_view kLeftoverSelectionName = "Record_Selection";

// The special fields, in the order of their indexes.
constexpr VRSpecialVarType kSpecialFields[] = {
    vrSVTPrintDate,      vrSVTPrintTime,   vrSVTModificationDate, vrSVTModificationTime, vrSVTDataDate,
    vrSVTDataTime,       vrSVTReportTitle, vrSVTReportComments,   vrSVTRecordSelection,  vrSVTGroupSelection,
    vrSVTFilename,       vrSVTFileAuthor,  vrSVTFileCreationDate, vrSVTRecordNumber,     vrSVTGroupNumber,
    vrSVTTotalPageCount, vrSVTPageNofM,    vrSVTPageNumber,
};
// CreateSpecialVarFields makes what this table names, so a new type needs an entry. The check
// compares numbers and would not notice a type listed twice.
static_assert(std::size(kSpecialFields) == enumSize<VRSpecialVarType>());

// Nothing is known to depend on this order: the users of all fields hear of the end before any goes.
constexpr FieldKind kOrderOfEnding[] = {
    FieldKind::OlapGridSummary, FieldKind::Parameter,     FieldKind::Summary,       FieldKind::RunningTotal,
    FieldKind::SpecialVar,      FieldKind::GroupName,     FieldKind::Database,      FieldKind::Formula,
    FieldKind::OlapGeneration,  FieldKind::OlapDimension, FieldKind::SQLExpression,
};
// The destructor goes through the kinds by this table alone. A kind missing here would have its
// dependents neither told nor its fields taken out in order.
static_assert(std::size(kOrderOfEnding) == kFieldKindCount);

bool isUnused(const RDFieldDefinition& field) {
  return !field.IsUsedOrHeld();
}

// Fields mostly go in the reverse order of their coming.
void eraseLast(std::vector<RDFieldDefinition*>& list, const RDFieldDefinition* field) {
  // A reverse iterator's base() lies one past its element, hence the step before it. For a field
  // at index 3, found.base() is index 4 and std::next(found).base() is index 3. A field that is
  // not in the list changes nothing.
  const auto found = std::find(list.rbegin(), list.rend(), field);
  if (found != list.rend()) list.erase(std::next(found).base());
}

// Callers see the error of the field's kind, and the underlying one goes along as its cause.
ErrorCode notMade(FieldKind kind, ErrorCode cause) {
  return QMSetError(fieldKindRow(kind)->failed, cause);
}

std::unique_ptr<RDDatabaseFieldDefinition> makeDatabaseField(RDFieldManager& owner, DBFieldHandle handle,
                                                             const DBColumnInfo& column) {
  // The owner must have a database definition, as it is used unchecked. GetDatabaseFieldById makes
  // sure of that by reading the column first.
  DBDatabaseDefinition& database = *owner.GetDatabaseDefinition();
  if (column.olap == DBColumnInfo::CubeGeneration) {
    // Kept in its own type until the generation is set, which the base class pointer returned here
    // would not allow without a cast.
    auto field = std::make_unique<RDOLAPCrossTabFieldDefinition>(&owner, database, handle);
    field->TakeGenerationFrom(column.name);
    return field;
  }
  if (column.olap == DBColumnInfo::Cube)
    return std::make_unique<RDOLAPDatabaseFieldDefinition>(&owner, database, handle);
  return std::make_unique<RDDatabaseFieldDefinition>(&owner, database, handle);
}

// Gives the name by which generations are grouped. A field that is no cube field stands for itself
// under its plain name.
std::string dimensionOf(const RDFieldDefinition& field) {
  return field.IsOlapField()
             ? static_cast<const RDOLAPDatabaseFieldDefinition&>(field).GetNameWithoutGeneration()
             : field.GetName();
}

// The generations of a dimension stand together.
size_t placeForDatabaseField(const std::vector<RDFieldDefinition*>& list, const RDFieldDefinition& field) {
  if (!field.IsOlapField()) return list.size();
  const std::string dimension = dimensionOf(field);
  // Searches from the end and answers the position just behind the last field of the same
  // dimension. In a list A1, A2, B1, where A and B are dimensions, a new A3 gets position 2 and so
  // lands before B1. A dimension not met before goes to the end.
  for (size_t place = list.size(); place > 0; --place)
    if (dimensionOf(*list[place - 1]) == dimension) return place;
  return list.size();
}

RDFieldDefinition* findOlapField(const std::vector<RDFieldDefinition*>& list, auto&& matches) {
  const auto found = std::ranges::find_if(list, [&](RDFieldDefinition* field) {
    // A field without an OlapFieldPlace part gives null here and is passed over, so `matches` can
    // rely on its place.
    auto* place = dynamic_cast<const OlapFieldPlace*>(field);
    return place && matches(*field, *place);
  });
  return found == list.end() ? nullptr : *found;
}

// Takes the settings by value because their parts are moved out, while AddParameterField has them
// by const reference.
void update(RDPromptingVarFieldDefinition& parameter, FieldType type, ParameterSettings settings) {
  parameter.SetPrompt(std::move(settings.prompt));
  parameter.SetValueType(type);
  parameter.SetEnableShowDescriptionOnly(settings.showDescriptionOnly);
  parameter.SetPicklistSortMethod(settings.sortMethod, settings.sortOnDescription, /*apply=*/false);
  // The given defaults replace the old ones. Without this they would be added behind them.
  parameter.ClearDefaultValues();
  for (auto& [value, description] : settings.defaults)
    parameter.AddDefaultValue(std::move(value), std::move(description));
  parameter.SetLimits(settings.limits);
  parameter.SetEditMask(std::move(settings.editMask));
}

bool isOfReportGroup(const RDGroupNameFieldDefinition& field) {
  return field.GetGroupKind() == GroupOwner::Report;
}

bool hasNoCrossTab(const RDSummaryFieldDefinition& summary) {
  return !summary.GetCrossTab();
}

}  // namespace

// ---- The life

RDFieldManager::RDFieldManager(RDReportDefinition* report) : RDFieldManagerInterface(report) {}

// What nobody uses goes without a word. The users of the rest hear of the end while all fields are still
// whole.
RDFieldManager::~RDFieldManager() {
  // From here on IsBusy answers true, so that fields start no work of their own while others are
  // going.
  ending_ = true;
  databaseParameters_.clear();
  linkedFields_.clear();
  while (!unlisted_.empty()) RemoveField(*unlisted_.back());
  // A kind already passed is not looked at again, so a field set free by a later removal may
  // remain. The last loop takes it.
  for (FieldKind kind : kOrderOfEnding) removeWhere(kind, isUnused);
  for (FieldKind kind : kOrderOfEnding)
    walk(kind, [](RDFieldDefinition& field) {
      // walk is used here and not ForEachField, which would skip unused fields although some may
      // have remained.
      field.NotifyDependents(HintDeleted);
      return true;
    });
  // The last field is looked up afresh each time, since removing one may take others along. The
  // loop ends because the lists hold just owned fields, which RemoveField takes out.
  for (FieldKind kind : kOrderOfEnding)
    while (!GetFields(kind).empty()) RemoveField(*GetFields(kind).back());
}

bool RDFieldManager::IsBusy() const {
  return ending_ || reading_ || (report_ && report_->IsBusy());
}

ErrorCode RDFieldManager::CreateSpecialVarFields() {
  RDSpecialVarFieldDefinition* field = nullptr;
  // Existing fields are found again, so a second call makes no duplicates. An error ends the loop,
  // and the fields made until then stay.
  for (VRSpecialVarType type : kSpecialFields)
    if (auto e = GetSpecialVarField(type, field)) return e;
  return 0;
}

// ---- Owning

RDFieldDefinition& RDFieldManager::AdoptUnlisted(std::unique_ptr<RDFieldDefinition> field) {
  // The reference is taken before the pointer is moved away. The field itself does not move, so
  // its address can serve as the key in owned_.
  RDFieldDefinition& adopted = *field;
  owned_[&adopted].field = std::move(field);
  unlisted_.push_back(&adopted);
  return adopted;
}

void RDFieldManager::enlist(std::unique_ptr<RDFieldDefinition> field, size_t position) {
  // The field is adopted as unlisted first, so that listed and unlisted fields are owned in the
  // same way. The other overload then moves it from unlisted_ to its list.
  enlist(owned_.at(&AdoptUnlisted(std::move(field))), position);
}

void RDFieldManager::enlist(Owned& owned, size_t position) {
  const FieldKind kind = owned.field->GetStorageKind();
  std::vector<RDFieldDefinition*>& list = listOf(kind);
  // A position past the end means the end, so a caller can append without knowing the length.
  list.insert(list.begin() + ptrdiff_t(std::min(position, list.size())), owned.field.get());
  eraseLast(unlisted_, owned.field.get());
  // Must come before indexName, which picks the name index by this kind.
  owned.list = kind;
  indexName(owned);
}

// The common end of making a field: it must know its value type before it is listed. On failure
// the new field is destroyed, no list has changed, and the caller gets the error of its kind.
template <class T>
ErrorCode RDFieldManager::add(std::unique_ptr<T> made, T*& field) {
  if (auto e = made->UpdateValueType()) return notMade(made->GetStorageKind(), e);
  // Set before the move, which leaves `made` empty.
  field = made.get();
  enlist(std::move(made));
  return 0;
}

// The field has left before it ends, since its end may take others along, which ask for it to be removed.
void RDFieldManager::RemoveField(RDFieldDefinition& field) {
  auto leaving = owned_.extract(&field);
  // A field that is not owned, or is already on its way out, is ignored. This lets a field's end
  // ask again for the removal of the same field.
  if (!leaving) return;
  Owned& owned = leaving.mapped();
  // The name and the list entry go first. The field itself ends with `leaving` at the close of
  // this method, when the lists and the index no longer mention it; the caller's reference is dead
  // after that.
  forgetName(owned);
  eraseLast(owned.list == FieldKind::None ? unlisted_ : listOf(owned.list), &field);
}

void RDFieldManager::SetFieldOrder(FieldKind kind, std::vector<RDFieldDefinition*> fields) {
  std::vector<RDFieldDefinition*>& list = listOf(kind);
  // Anything but the same fields in another order is refused without an error. A missing or
  // doubled entry would set the list at odds with owned_.
  if (!std::ranges::is_permutation(fields, list)) return;
  list = std::move(fields);
  // Which of several namesakes comes first depends on the order of the list, so what findByName
  // has remembered no longer counts.
  names_[size_t(kind)].ForgetOrder();
}

// ---- Names

void RDFieldManager::indexName(Owned& owned) {
  // The address of the indexed name is kept because the field may have a new name by the time the
  // old entry must be found. Fields without a lookup name get no entry, and `name` stays null.
  if (std::optional<std::string> name = lookupName(*owned.field))
    owned.name = &names_[size_t(owned.list)].Add(std::move(*name), *owned.field);
}

void RDFieldManager::forgetName(Owned& owned) {
  // The pointer is cleared in the same step, so a second call does nothing.
  if (owned.name) names_[size_t(owned.list)].Remove(*std::exchange(owned.name, nullptr));
}

void RDFieldManager::OnFieldRenamed(RDFieldDefinition& field) {
  const auto found = owned_.find(&field);
  // Unlisted fields are not in the name index and need no update.
  if (found == owned_.end() || found->second.list == FieldKind::None) return;
  // To be called once the field has its new name: the old entry is removed by the remembered name,
  // and the new one is read from the field.
  forgetName(found->second);
  indexName(found->second);
}

RDFieldDefinition* RDFieldManager::findByName(FieldKind kind, std::string_view name) const {
  // Replaces the base's scan by an index. A name unknown to the index is answered at once; for a
  // known one the base scans the list a single time, by its rule for anonymous formulas, and the
  // result is remembered in `first`.
  const FieldNameIndex::Namesakes* namesakes = names_[size_t(kind)].Find(name);
  if (!namesakes) return nullptr;
  if (!namesakes->first) namesakes->first = RDFieldManagerInterface::findByName(kind, name);
  return namesakes->first;
}

ErrorCode RDFieldManager::FindFieldByName(std::string_view name, RDFieldDefinition*& field) {
  // Picks the kind by the first character. Rows with prefix 0 are passed over, so a column's name
  // matches no row and goes to the database search, as does an empty name.
  const auto row = std::ranges::find_if(
      kFieldKinds, [&](const FieldKindRow& row) { return row.prefix && name.starts_with(row.prefix); });
  if (name.starts_with('&')) {  // a parameter that stands for a variable of a cube's server
    field = FindParameterFieldByName(name, true);
  } else if (row == kFieldKinds.end()) {
    RDDatabaseFieldDefinition* column = nullptr;
    // This branch alone can make a field or fail. The others answer 0 even when they find nothing,
    // so a caller must test `field` too.
    const ErrorCode e = FindDatabaseFieldByName(name, column);
    field = column;
    return e;
  } else if (row->kind == FieldKind::RunningTotal) {
    field = FindRunningTotalFieldByName(name.substr(1));
  } else {
    field = findByName(row->kind, name.substr(1));
  }
  return 0;
}

bool RDFieldManager::FindFieldByNameAndKind(std::string_view name, FieldKind kind) const {
  const FieldKindRow* row = fieldKindRow(kind);
  // The name is given without its prefix. Kinds that have none, such as database fields, give
  // false whatever the name.
  return row && row->prefix && findByName(kind, name);
}

// ---- Database fields

ErrorCode RDFieldManager::FindDatabaseFieldByName(std::string_view name, RDDatabaseFieldDefinition*& field) {
  // Splits at the first dot: "Orders.Amount" is column "Amount" of table "Orders", and "a.b.c" is
  // column "b.c" of table "a". Without a dot the whole name serves as both table and column.
  const size_t dot = name.find('.');
  field = findColumnField(name.substr(0, dot), dot == name.npos ? name : name.substr(dot + 1));
  if (field) return 0;
  DBFieldHandle handle = kNoFieldHandle;
  // An empty name or a missing definition gets the code that takeFoundColumn turns into "field not
  // in database".
  const ErrorCode found = name.empty() || !report_
                              ? error::notSupported
                              : GetDatabaseDefinition()->FindQualifiedField(name, handle);
  return takeFoundColumn(found, handle, name, field);
}

ErrorCode RDFieldManager::GetDatabaseField(std::string_view name, std::string_view table,
                                           RDDatabaseFieldDefinition*& field) {
  DBFieldHandle handle = kNoFieldHandle;
  const ErrorCode found =
      report_ ? GetDatabaseDefinition()->FindField(table, name, handle) : error::notSupported;
  // The database is asked even if the field is known, and GetDatabaseFieldById then finds the
  // existing one. The joined name serves for the error message.
  return takeFoundColumn(found, handle, std::string(table).append(".").append(name), field);
}

ErrorCode RDFieldManager::takeFoundColumn(ErrorCode found, DBFieldHandle handle, std::string_view name,
                                          RDDatabaseFieldDefinition*& field) {
  // Cleared first, so that both error paths leave null behind.
  field = nullptr;
  if (found == error::notSupported) return QMSetError(error::fieldNotInDatabase, 0, std::string(name));
  // Other errors than "not supported" are reported as a failure to make the field, with the
  // database's error as the cause.
  return found ? notMade(FieldKind::Database, found) : GetDatabaseFieldById(handle, true, field);
}

// The handle of another field is gone, or may have become another column's.
RDDatabaseFieldDefinition* RDFieldManager::findCountedField(DBFieldHandle handle) const {
  // Fields without a handle would otherwise match one another.
  if (handle == kNoFieldHandle) return nullptr;
  return nthWhere<RDDatabaseFieldDefinition>(
      0, [&](auto& field) { return field.GetFieldHandle() == handle && field.IsUsedOrHeld(); });
}

ErrorCode RDFieldManager::GetDatabaseFieldById(DBFieldHandle handle, bool create,
                                               RDDatabaseFieldDefinition*& field) {
  if ((field = findCountedField(handle))) return 0;
  DBColumnInfo column;
  // Without `create` this is a mere question: a handle the database cannot resolve gives 0 and a
  // null field, not an error.
  if (auto e = report_ ? GetDatabaseDefinition()->GetColumnInfo(handle, column) : error::notSupported)
    return create ? notMade(FieldKind::Database, e) : 0;
  // A field that nobody counts was passed over above, but may still stand for this column. Finding
  // it by table and column avoids a second field for the same column.
  if ((field = findColumnField(column.tableAlias, column.name)) || !create) return 0;

  std::unique_ptr<RDDatabaseFieldDefinition> made = makeDatabaseField(*this, handle, column);
  if (auto e = made->UpdateValueType()) return notMade(FieldKind::Database, e);
  field = made.get();
  // The place is worked out from *field, since `made` may already be empty when that argument is
  // evaluated.
  enlist(std::move(made), placeForDatabaseField(GetFields(FieldKind::Database), *field));
  return 0;
}

// ---- Summaries

ErrorCode RDFieldManager::GetSummaryField(RDReportObject* crossTab, const SummaryOperands& given,
                                          RDSummaryFieldDefinition*& field) {
  SummaryOperands operands = given;
  // Cleared before the search as well as for the new field, so that requests which differ in this
  // setting alone share one field.
  operands.hierarchical = vrHierarchicalSummaryNone;
  if ((field = FindSummaryField(nullptr, crossTab, operands))) return 0;
  return add(std::make_unique<RDSummaryFieldDefinition>(this, SummaryLocation::CrossTab, crossTab, operands),
             field);
}

ErrorCode RDFieldManager::GetGroupSummaryField(RDAreaPair* pair, const SummaryOperands& operands,
                                               RDSummaryFieldDefinition*& field) {
  // What is pasted into the details or onto the page totals the whole report.
  if (pair && pair->GetGroupNumber() < 0) pair = pair->GetReportDefinition()->GetReportAreaPair();
  if ((field = FindSummaryField(pair, nullptr, operands))) return 0;
  return add(std::make_unique<RDSummaryFieldDefinition>(this, pair, operands), field);
}

ErrorCode RDFieldManager::GetSummaryFieldLike(const RDSummaryFieldDefinition& model,
                                              const SummaryOperands& given,
                                              RDSummaryFieldDefinition*& field) {
  SummaryOperands operands = given;
  // The other operands come from the caller, but the summarized field is the model's own.
  operands.field = model.GetSummarizedField();
  if (!model.GetAreaPair()) return GetSummaryField(model.GetCrossTab(), operands, field);
  // If the model summarizes another summary, as a percentage does, the new one takes the field
  // beneath it. This goes down one step.
  if (auto* base = dynamic_cast<RDSummaryFieldDefinition*>(operands.field))
    operands.field = base->GetSummarizedField();
  return GetGroupSummaryField(model.GetAreaPair(), operands, field);
}

// If the base of a percentage was no wider group than the new one, it becomes the next wider one.
ErrorCode RDFieldManager::GetSummaryForGroup(const RDSummaryFieldDefinition& model, RDAreaPair* pair,
                                             RDSummaryFieldDefinition*& field) {
  // For a percentage both operands are summaries of groups and must move along with it. Otherwise
  // the operands are used unchanged, and just the area pair differs.
  SummaryOperands operands = model.GetOperands();
  auto *part = dynamic_cast<RDSummaryFieldDefinition*>(operands.field),
       *whole = dynamic_cast<RDSummaryFieldDefinition*>(operands.second);
  if (model.IsPercentage() && part && whole) {
    // No pair and a negative group number both count as level 0.
    const int32_t level = pair ? std::max<int32_t>(pair->GetGroupNumber(), 0) : 0;
    // The model is bound to the object and not to the pointer, so `part` can receive the result of
    // its own call.
    if (auto e = GetSummaryForGroup(*part, pair, part)) return e;
    // With a new level of 2, a base at group 2 or 3 moves to the pair for level 1, while a base at
    // group 1 stays. At level 0 the wider level is held at 0.
    RDAreaPair* wider = report_->GetAreaPairForLevel(uint16_t(std::max(level - 1, 0)));
    // A base without an area pair has the number -1, which without its sign is the highest.
    if (uint16_t(whole->GetGroupNumber()) >= level)
      if (auto e = GetSummaryForGroup(*whole, wider, whole)) return e;
    operands.field = part;
    operands.second = whole;
  }
  return GetGroupSummaryField(pair, operands, field);
}

ErrorCode RDFieldManager::GetRunningTotalField(const SummaryOperands& operands, std::string name,
                                               Ref<RDRunningTotalCondition> evaluate,
                                               Ref<RDRunningTotalCondition> reset,
                                               RDRunningTotalFieldDefinition*& field) {
  // A total of exactly this name is returned as it is; the given operands and conditions are then
  // ignored.
  if ((field = FindRunningTotalFieldByName(name))) return 0;
  return add(std::make_unique<RDRunningTotalFieldDefinition>(this, operands, std::move(name),
                                                             std::move(evaluate), std::move(reset)),
             field);
}

// ---- The other kinds

ErrorCode RDFieldManager::GetSpecialVarField(VRSpecialVarType type, RDSpecialVarFieldDefinition*& field) {
  if ((field = FindSpecialVarField(type))) return 0;
  // The range is checked before the number is used to make a field. A type outside it leaves
  // `field` null.
  if (type < 0 || type >= kSpecialVarTypes) return QMSetError(error::unknownFieldName);
  return add(std::make_unique<RDSpecialVarFieldDefinition>(this, type), field);
}

ErrorCode RDFieldManager::GetGroupNameField(GroupOwner owner, uint16_t number,
                                            RDGroupNameFieldDefinition*& field) {
  if ((field = FindGroupNameField(owner, number))) return 0;
  return add(std::make_unique<RDGroupNameFieldDefinition>(this, owner, number), field);
}

ErrorCode RDFieldManager::GetSQLExpressionField(std::string name, RDSQLExpressionFieldDefinition*& field) {
  // The search ignores letter case, so a request that differs in case alone gets the existing
  // expression. The name is moved away after the search, not before.
  if ((field = FindSQLExpressionFieldByName(name))) return 0;
  return add(std::make_unique<RDSQLExpressionFieldDefinition>(this, std::move(name)), field);
}

ErrorCode RDFieldManager::AddFormulaField(std::string name, const FormulaRole& role,
                                          RDFormulaFieldDefinition*& field) {
  // Just named formulas are shared. One of another kind is made anew, even if its name is taken.
  RDFormulaFieldDefinition* known =
      role.kind == FLFormulaKind::Named ? FindFormulaFieldByName(name) : nullptr;
  // The search may fall back on an anonymous formula. That one belongs to something else, so a
  // named formula is made beside it.
  field = known && !isAnonymousFormulaKind(known->GetFormulaKind()) ? known : nullptr;
  if (field) return 0;
  auto made = std::make_unique<RDFormulaFieldDefinition>(this, std::move(name), role);
  // A built-in formula is owned but stands in no list and no name index, so neither counts nor
  // searches by name meet it. It also skips the value type update in `add`.
  if (!made->IsBuiltIn()) return add(std::move(made), field);
  field = made.get();
  AdoptUnlisted(std::move(made));
  return 0;
}

ErrorCode RDFieldManager::AddParameterField(std::string name, FieldType type,
                                            const ParameterSettings& settings,
                                            RDPromptingVarFieldDefinition*& field, bool prefixed) {
  // Strips one question mark before both the search and the making, so that "?Region" and "Region"
  // reach the same parameter. A leading "&" stays part of the name.
  if (prefixed && name.starts_with('?')) name.erase(0, 1);
  field = FindParameterFieldByName(name);
  if (!field)
    return add(std::make_unique<RDPromptingVarFieldDefinition>(this, std::move(name), type, settings), field);
  // An existing parameter is changed in place, so pointers to it stay valid while its type,
  // defaults and limits are replaced.
  update(*field, type, settings);
  return 0;
}

// ---- Fields of cubes

ErrorCode RDFieldManager::GetDimensionField(OlapCube* cube, std::string_view name,
                                            RDFieldDefinition*& field) {
  // The cube is compared by address and the name exactly, so dimensions of the same name in two
  // cubes get separate fields.
  field = findOlapField(GetFields(FieldKind::OlapDimension), [&](auto& dimension, auto& place) {
    return place.GetCube() == cube && dimension.GetName() == name;
  });
  if (field) return 0;
  std::unique_ptr<RDFieldDefinition> made;
  if (auto e = createOlapDimensionField(*this, cube, name, made)) return notMade(FieldKind::OlapDimension, e);
  return add(std::move(made), field);
}

ErrorCode RDFieldManager::GetGenerationField(RDFieldDefinition& dimension, uint16_t level,
                                             RDFieldDefinition*& field) {
  // The dimension field and the level together identify a generation; no name is compared.
  field = findOlapField(GetFields(FieldKind::OlapGeneration), [&](auto&, auto& place) {
    return place.GetDimensionField() == &dimension && place.GetLevel() == level;
  });
  if (field) return 0;
  std::unique_ptr<RDFieldDefinition> made;
  if (auto e = createOlapGenerationField(*this, dimension, level, made))
    return notMade(FieldKind::OlapGeneration, e);
  return add(std::move(made), field);
}

ErrorCode RDFieldManager::GetGenerationFieldByName(OlapCube* cube, std::string_view name, uint16_t level,
                                                   RDFieldDefinition*& field) {
  // Cleared here because a failure to get the dimension returns before GetGenerationField would
  // set it.
  field = nullptr;
  RDFieldDefinition* dimension = nullptr;
  // The name is that of the dimension, whose field is made if need be. It stays even if the
  // generation then fails.
  if (auto e = GetDimensionField(cube, name, dimension)) return e;
  return GetGenerationField(*dimension, level, field);
}

ErrorCode RDFieldManager::GetGridSummaryField(RDFieldDefinition*& field) {
  const std::vector<RDFieldDefinition*>& list = GetFields(FieldKind::OlapGridSummary);
  // One such field serves every request; the first in the list is taken without further test.
  if ((field = list.empty() ? nullptr : list.front())) return 0;
  std::unique_ptr<RDFieldDefinition> made;
  if (auto e = createOlapGridSummaryField(*this, made)) return notMade(FieldKind::OlapGridSummary, e);
  return add(std::move(made), field);
}

ErrorCode RDFieldManager::BuildDimensionFields(OlapCube& cube, std::vector<RDFieldDefinition*>& fields) {
  fields.clear();
  std::vector<std::string> names;
  if (auto e = cube.GetDimensionNames(names)) return notMade(FieldKind::OlapDimension, e);
  for (const std::string& name : names) {
    // After an error `fields` holds the dimensions before the failing one, and the fields made for
    // them stay.
    RDFieldDefinition* field = nullptr;
    if (auto e = GetDimensionField(&cube, name, field)) return e;
    fields.push_back(field);
  }
  return 0;
}

// ---- Purging

bool RDFieldManager::removeWhere(FieldKind kind, const std::function<bool(RDFieldDefinition&)>& goes) {
  bool removed = false;
  walk(kind, [&](RDFieldDefinition& field) {
    // True keeps the walk going. The field must not be touched after RemoveField, so the test
    // comes first.
    if (!goes(field)) return true;
    RemoveField(field);
    // Notes the removal and goes on with the walk in one step.
    return removed = true;
  });
  return removed;
}

bool RDFieldManager::dropFieldsOfUnusedExpressions() {
  bool dropped = false;
  // The list is asked for its next entry on each pass, and null past the end stops the loop. The
  // expressions themselves stay; just the fields they refer to are let go.
  for (size_t i = 0; auto* expression = GetFieldAt<RDSQLExpressionFieldDefinition>(i); ++i)
    if (isUnused(*expression)) dropped |= expression->DropReferencedFields();
  return dropped;
}

// The first formula stays whatever its name is, as other programs keep it too.
bool RDFieldManager::RemoveUnusedRecordSelectionFormulas() {
  return removeWhere(FieldKind::Formula, [&](RDFieldDefinition& formula) {
    // A formula of this name that is in use or has text is kept, so just empty leftovers go. The
    // letter case of the name must match.
    return !formula.IsUsed() && formula.GetName() == kLeftoverSelectionName &&
           &formula != GetFormulaField(0) && !static_cast<RDFormulaFieldDefinition&>(formula).HasText();
  });
}

bool RDFieldManager::PurgeUnusedFields() {
  // Database fields come last, so that columns let go by the steps before are seen as unused in
  // the same call. The updates with |= run each step whatever the earlier ones answered.
  bool changed = RemoveUnusedRecordSelectionFormulas();
  changed |= removeWhere(FieldKind::Summary, isUnused);
  changed |= removeWhere(FieldKind::GroupName, isUnused);
  changed |= dropFieldsOfUnusedExpressions();
  walk(FieldKind::Database, [&](RDFieldDefinition& field) {
    if (!isUnused(field)) return true;
    const FieldReference lastUse(nullptr, &field);  // its release lets go of the column
    // The reference is released on return, after this value is set. The walk copes if the field
    // leaves the list then.
    return changed = true;
  });
  return changed;
}

void RDFieldManager::PurgeUnusedSummaries() {
  removeWhere(FieldKind::Summary, [](RDFieldDefinition& field) {
    auto& summary = static_cast<RDSummaryFieldDefinition&>(field);
    // Summaries of an area pair or a cross tab stay even when unused, unlike in PurgeUnusedFields.
    return isUnused(summary) && !summary.GetAreaPair() && hasNoCrossTab(summary);
  });
  dropFieldsOfUnusedExpressions();
}

// ---- Counting

size_t RDFieldManager::CountPromptedParameters(bool usedOnly) const {
  return countWhere<RDPromptingVarFieldDefinition>([&](auto& parameter) {
    // Parameters that stand for a variable of a cube's server have a formula name without the
    // question mark and are left out.
    return (!usedOnly || parameter.IsUsed()) && parameter.GetFormulaName().starts_with('?');
  });
}

size_t RDFieldManager::CountReportGroupNameFields() const {
  return countWhere<RDGroupNameFieldDefinition>(isOfReportGroup);
}

RDGroupNameFieldDefinition* RDFieldManager::GetReportGroupNameField(size_t n) const {
  // Uses the same test as the count above, so `n` runs from 0 to that count less one. Beyond it
  // the answer is null.
  return nthWhere<RDGroupNameFieldDefinition>(n, isOfReportGroup);
}

size_t RDFieldManager::CountSummariesWithoutCrossTab() const {
  return countWhere<RDSummaryFieldDefinition>(hasNoCrossTab);
}

RDSummaryFieldDefinition* RDFieldManager::GetSummaryWithoutCrossTab(size_t n) const {
  // Here `n` counts just the summaries without a cross tab, so it is no position in the summary
  // list. With a cross tab's summary first in the list, n = 0 gives the second entry if that one
  // has none.
  return nthWhere<RDSummaryFieldDefinition>(n, hasNoCrossTab);
}

}  // namespace vr
