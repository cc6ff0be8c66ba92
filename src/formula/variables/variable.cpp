// A report stores its variables, but not the local ones: their formulas declare them again.
//
//   278   count (word)
//   280   name (text), type (compact), scope (compact)     one for each variable
//   279   no value
//
// Old archives, which are only read, know no scopes. Both objects begin with their version.
//
//   manager    count (long), its variables (objects)
//   variable   manager (object), name (text), type (word)
#include "formula/variables/variable.h"

#include <algorithm>

#include "framework/base/text.h"
#include "framework/objects/record_form.h"

namespace vr {
namespace {

enum VariableTag : uint16_t { kManagerTag = 278, kManagerEndTag = 279, kVariableTag = 280 };
constexpr uint16_t kRecordVersion = 0x700, kArchiveVersion = 0x500;

ErrorCode beginArchived(QMArchive& archive) {
  return archive.IsStoring() ? QMSetError(error::notSupported) : archive.ReadVersion({kArchiveVersion});
}

}  // namespace

void registerVariableClasses() {
  static constexpr ArchivedClass kClasses[] = {
      archived<FLFormulaVariable>("FLFormulaVariable"),
      archived<FLFormulaVariableManager>("FLFormulaVariableManager"),
  };
  registerArchivedClasses(kClasses);
}

// ---- Variables

FLFormulaVariable::FLFormulaVariable(FLFormulaVariableManager* manager, std::string name, FLValueType type,
                                     FLScope scope, const FLFormula* formula)
    : manager_(manager),
      name_(std::move(name)),
      type_(type),
      scope_(scope),
      formula_(scope == FLScope::Local ? formula : nullptr) {}

FLFormulaVariable::~FLFormulaVariable() {
  NotifyDependents(HintDeleted);
}

void FLFormulaVariable::ReleaseReference() {
  if (references_) --references_;
  leaveIfUnused();
}

void FLFormulaVariable::ReleaseDeclaration() {
  if (declarations_) --declarations_;
  leaveIfUnused();
}

void FLFormulaVariable::leaveIfUnused() {
  if (manager_ && !references_ && !declarations_) manager_->RemoveVariable(*this);
}

void FLFormulaVariable::CountUse(int level, bool add) {
  if (level < 0 || level >= std::ssize(uses_)) return;
  if (add)
    ++uses_[level];
  else if (uses_[level])
    --uses_[level];
}

ErrorCode FLFormulaVariable::SaveTSLV(QMTSLVStream& stream) {
  if (auto e = stream.BeginRecord(kVariableTag, kRecordVersion, 4)) return e;
  if (auto e = stream.WriteStringInCharset(name_)) return e;
  if (auto e = stream.WriteCompactWord(uint16_t(type_))) return e;
  if (auto e = stream.WriteCompactWord(uint16_t(scope_))) return e;
  return stream.EndRecord();
}

ErrorCode FLFormulaVariable::LoadTSLV(QMTSLVStream& stream, FLFormulaVariableManager& manager) {
  manager_ = &manager;
  uint16_t version = kRecordVersion;
  uint32_t length;
  int32_t type, scope;
  if (auto e = stream.FindRecord(kVariableTag, version, kManagerEndTag, length)) return e;
  if (auto e = stream.ReadString(name_)) return e;
  if (auto e = stream.ReadCompactWordValue(type)) return e;
  if (auto e = stream.ReadCompactWordValue(scope)) return e;
  if (auto e = takeStored(type, scope)) return e;
  return stream.EndReadRecord();
}

ErrorCode FLFormulaVariable::SerializeEx(QMArchive& archive) {
  int32_t type;
  if (auto e = beginArchived(archive)) return e;
  if (auto e = archive.ReadObjectReference(manager_)) return e;
  if (auto e = archive.ReadString(name_)) return e;
  if (auto e = archive.ReadWordAsInt(type)) return e;
  return takeStored(type, int32_t(FLScope::Global));
}

ErrorCode FLFormulaVariable::takeStored(int32_t type, int32_t scope) {
  const bool goodType = type > 0 && type < kFLValueTypes && FLValueType(type) != FLValueType::NoValue;
  const bool goodScope = FLScope(scope) == FLScope::Shared || FLScope(scope) == FLScope::Global;
  if (!goodType || !goodScope) return QMSetError(error::unsupportedVersion);
  type_ = FLValueType(type);
  scope_ = FLScope(scope);
  return 0;
}

// ---- The manager of variables

FLFormulaVariableManager::~FLFormulaVariableManager() {
  for (const auto& variable : variables_) {
    variable->manager_ = nullptr;
    variable->NotifyDependents(HintDeleted);
  }
}

FLFormulaVariableManager& FLFormulaVariableManager::managerFor(FLScope scope) {
  FLFormulaVariableManager* main =
      scope == FLScope::Shared && owner_ ? owner_->GetMainReportVariableManager() : nullptr;
  return main && main != this ? main->managerFor(scope) : *this;
}

FLFormulaVariable* FLFormulaVariableManager::FindVariable(std::string_view name, FLScope scope,
                                                          const FLFormula* formula) {
  for (const auto& variable : managerFor(scope).variables_)
    if (variable->scope_ == scope && (scope != FLScope::Local || variable->formula_ == formula) &&
        equalInAnyCase(variable->name_, name))
      return variable.get();
  return nullptr;
}

FLFormulaVariable& FLFormulaVariableManager::AddVariable(std::string name, FLValueType type, FLScope scope,
                                                         const FLFormula* formula) {
  return managerFor(scope).adopt(
      std::make_shared<FLFormulaVariable>(nullptr, std::move(name), type, scope, formula));
}

FLFormulaVariable& FLFormulaVariableManager::adopt(std::shared_ptr<FLFormulaVariable> variable) {
  variable->manager_ = this;
  return *variables_.emplace_back(std::move(variable));
}

// The variable's values go now, though compiled code may keep the variable itself for longer.
void FLFormulaVariableManager::RemoveVariable(FLFormulaVariable& variable) {
  FLFormulaVariableManager* keeper = std::exchange(variable.manager_, nullptr);
  if (!keeper) return;
  variable.NotifyDependents(HintDeleted);
  std::erase_if(keeper->variables_,
                [leaving = &variable](const auto& kept) { return kept.get() == leaving; });
}

std::vector<FLFormulaVariable*> FLFormulaVariableManager::storedVariables() const {
  std::vector<FLFormulaVariable*> stored;
  for (const auto& variable : variables_)
    if (variable->scope_ != FLScope::Local) stored.push_back(variable.get());
  return stored;
}

int32_t FLFormulaVariableManager::IndexOf(const FLFormulaVariable& variable) const {
  const auto stored = storedVariables();
  const auto found = std::ranges::find(stored, &variable);
  return found == stored.end() ? kNotFound : int32_t(found - stored.begin());
}

FLFormulaVariable* FLFormulaVariableManager::GetAt(int32_t index) const {
  const auto stored = storedVariables();
  return index >= 0 && index < std::ssize(stored) ? stored[size_t(index)] : nullptr;
}

ErrorCode FLFormulaVariableManager::SaveTSLV(QMTSLVStream& stream) {
  const auto stored = storedVariables();
  FieldSink sink(stream, true);
  int64_t count = std::ssize(stored);
  if (auto e = sink.Begin(kManagerTag, kRecordVersion, 4)) return e;
  if (auto e = sink.Count(As::Short, count)) return e;
  if (auto e = sink.End()) return e;
  for (FLFormulaVariable* variable : stored)
    if (auto e = variable->SaveTSLV(stream)) return e;
  if (auto e = sink.Begin(kManagerEndTag, kRecordVersion, 0)) return e;
  return sink.End();
}

ErrorCode FLFormulaVariableManager::LoadTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  int16_t count;
  if (auto e = sink.Begin(kManagerTag, kRecordVersion, 4)) return e;
  if (auto e = stream.ReadShort(count)) return e;
  if (auto e = sink.End()) return e;
  if (count < 0) return QMSetError(error::unsupportedVersion);
  for (; count > 0; --count) {
    auto variable = std::make_shared<FLFormulaVariable>();
    if (auto e = variable->LoadTSLV(stream, *this))
      return e == error::recordNotFound ? QMSetError(error::unsupportedVersion, e) : e;  // the count is false
    adopt(std::move(variable));
  }
  if (auto e = sink.Begin(kManagerEndTag, kRecordVersion, 0)) return e;
  return sink.End();
}

ErrorCode FLFormulaVariableManager::SerializeEx(QMArchive& archive) {
  int32_t count = 0;
  if (auto e = beginArchived(archive)) return e;
  if (auto e = archive.ReadLong(count)) return e;
  if (count < 0) return QMSetError(error::unsupportedVersion);
  for (; count > 0; --count) {
    std::unique_ptr<FLFormulaVariable> variable;
    if (auto e = archive.ReadObject(variable)) return e;
    if (!variable) return QMSetError(error::unsupportedVersion);
    adopt(std::move(variable));
  }
  return 0;
}

}  // namespace vr
