// What every host of formulas has: variables, libraries, compiler, evaluator, and the print date and time.
#include <unordered_map>
#include <unordered_set>

#include "formula/compile/compile_service.h"
#include "formula/folded_values.h"
#include "formula/host.h"
#include "formula/run/evaluator.h"
#include "formula/ufl/libraries.h"
#include "formula/variables/variable.h"
#include "framework/objects/archive.h"

namespace vr {
namespace {

constexpr uint16_t kArchiveVersion = 0x500;

}  // namespace

// Walks the fields once, noting who uses what and which formulas have the property, then follows
// the users from there. Formulas are marked only after the whole search, for MarkStale drops code.
void FLDropFoldedValues(FLFormulaInterface& host, bool FLProperties::*property) {
  std::unordered_multimap<const FLField*, FLField*> users;
  std::vector<FLFieldHold> stale;  // code that is dropped may have been the last to hold one of them
  std::unordered_set<const FLField*> found;
  const auto add = [&](FLField* field) {
    // A field enters the list once, so formulas that name each other in a circle do not keep the
    // loop below going.
    if (found.insert(field).second) stale.emplace_back(field);
  };
  host.ForEachField([&](FLField& field) {
    if (const FLFormula* formula = field.AsFormula()) {
      for (const FLField* used : formula->GetCompiled().fields) users.emplace(used, &field);
      if (formula->GetCompiled().properties.*property) add(&field);
    }
    return true;
  });
  // Goes by index, since add may move the list's memory.
  for (size_t i = 0; i < stale.size(); ++i)  // The list grows by the users of each.
    for (auto [user, end] = users.equal_range(stale[i].get()); user != end; ++user) add(user->second);
  // A hold is null if its field was deleted on the way, as dropping another formula's code can do.
  for (const FLFieldHold& field : stale)
    if (field) field->AsFormula()->MarkStale();
}

FLFormulaInterface::FLFormulaInterface() = default;
FLFormulaInterface::~FLFormulaInterface() = default;

ErrorCode FLFormulaInterface::Initialize() {
  return guarded([&] {
    // A second call would replace all four, and with them the variables held so far.
    variables_ = std::make_unique<FLFormulaVariableManager>(this);
    libraries_ = std::make_unique<FLUserFunctionLibraries>();
    compileService_ = std::make_unique<FLFormulaCompileService>(*this);
    evaluatorHolder_ = std::make_unique<FLEvaluatorHolder>(*this);
  });
}

ErrorCode FLFormulaInterface::ListLibrariesInUse(FLLibrariesInUse& inUse) {
  return libraries_->ListLibrariesInUse(inUse);
}

// ---- The print date and time

int32_t FLFormulaInterface::GetPrintDate() {
  // The clock is asked once, so that formulas see the same day until SetPrintDateTime changes it.
  if (printDate_ == kNoDate) printDate_ = QMGetToday();
  return printDate_;
}

int32_t FLFormulaInterface::GetPrintTime() {
  if (printTime_ == kNoTime) printTime_ = QMGetNow();
  return printTime_;
}

void FLFormulaInterface::SetPrintDateTime(int32_t day, int32_t seconds) {
  // The old values are taken out first, and the getters then fill a none from the clock. So a day
  // set to none on that same day counts as unchanged.
  const DateTime old{std::exchange(printDate_, day), std::exchange(printTime_, seconds)};
  const DateTime now{GetPrintDate(), GetPrintTime()};
  // What was never fixed is in no formula's code.
  if ((old.day != kNoDate && old.day != now.day) || (old.seconds != kNoTime && old.seconds != now.seconds))
    FLDropFoldedValues(*this, &FLProperties::UsesCurrentDateTime);
}

// ---- Stored variables

ErrorCode FLFormulaInterface::SaveVariablesTSLV(QMTSLVStream& stream) {
  return variables_->SaveTSLV(stream);
}

ErrorCode FLFormulaInterface::LoadVariablesTSLV(QMTSLVStream& stream) {
  if (auto e = Initialize()) return e;
  return variables_->LoadTSLV(stream);
}

ErrorCode FLFormulaInterface::SerializeEx(QMArchive& archive) {
  if (archive.IsStoring()) return QMSetError(error::notSupported);
  if (auto e = archive.ReadVersion({kArchiveVersion})) return e;
  if (auto e = Initialize()) return e;
  // ReadObject can make the stored manager only if its classes are known.
  registerVariableClasses();
  std::unique_ptr<FLFormulaVariableManager> stored;
  if (auto e = archive.ReadObject(stored)) return e;
  if (!stored) return QMSetError(error::unsupportedVersion);
  // Takes the place of the manager from Initialize only after a full read; a failed read leaves
  // that one in use.
  variables_ = std::move(stored);
  // The manager from the archive was not made with this host, so it must be told.
  variables_->SetOwner(this);
  return 0;
}

}  // namespace vr
