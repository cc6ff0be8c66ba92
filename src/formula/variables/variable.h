// The variables that formulas declare. One that is not local is the same in all formulas of a report, a
// shared one also in its subreports. Their values stand in value sets.
#pragma once
#include "formula/parse/node.h"

namespace vr {

// The manager keeps a variable while formulas count on it. Compiled code shares it, and may keep it longer.
class FLFormulaVariable : public QMObjectWithDependencies,
                          public std::enable_shared_from_this<FLFormulaVariable> {
 public:
  FLFormulaVariable() = default;
  FLFormulaVariable(FLFormulaVariableManager*, std::string name, FLValueType, FLScope, const FLFormula*);
  ~FLFormulaVariable() override;

  const std::string& GetName() const { return name_; }
  FLValueType GetValueType() const { return type_; }
  FLScope GetScope() const { return scope_; }

  // References are the formulas that use the variable. Declarations are compiles under way, and clients that
  // have made it themselves. When a release leaves neither, the variable leaves its manager.
  void AddReference() { ++references_; }
  void ReleaseReference();
  uint32_t GetReferenceCount() const { return references_; }
  void AddDeclaration() { ++declarations_; }
  void ReleaseDeclaration();
  // Counts the formulas that use it, by their level: 0 before reading records, 1 while reading, 2 while
  // printing.
  void CountUse(int level, bool add);
  bool IsUsedWhileReading() const { return uses_[0] || uses_[1]; }  // Use before reading counts too.
  bool IsUsedWhilePrinting() const { return uses_[2]; }

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&, FLFormulaVariableManager&);
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  friend class FLFormulaVariableManager;
  friend class FLVariableValueSet;
  void leaveIfUnused();
  ErrorCode takeStored(int32_t type, int32_t scope);

  FLFormulaVariableManager* manager_ = nullptr;
  std::string name_;
  FLValueType type_ = FLValueType::None;
  FLScope scope_ = FLScope::Global;
  const FLFormula* formula_ = nullptr;  // The formula of a local variable.
  uint32_t uses_[3] = {}, references_ = 0, declarations_ = 0;
  size_t lastSlot_ = 0;  // where a value set found it last: a guess for the next search
};

class FLFormulaVariableManager : public QMObject {
 public:
  explicit FLFormulaVariableManager(FLFormulaInterface* owner = nullptr) : owner_(owner) {}
  ~FLFormulaVariableManager() override;
  void SetOwner(FLFormulaInterface* owner) { owner_ = owner; }

  // Shared variables are those of the main report's manager. The formula matters only for local ones.
  FLFormulaVariable* FindVariable(std::string_view name, FLScope, const FLFormula*);
  FLFormulaVariable& AddVariable(std::string name, FLValueType, FLScope, const FLFormula*);
  void RemoveVariable(FLFormulaVariable&);  // from whichever manager has it

  // Stored values name their variable by an index, which does not count local ones.
  int32_t IndexOf(const FLFormulaVariable&) const;  // kNotFound for local ones, and for those of others
  FLFormulaVariable* GetAt(int32_t index) const;    // Answers null if there is none.

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&);
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  FLFormulaVariableManager& managerFor(FLScope);
  FLFormulaVariable& adopt(std::shared_ptr<FLFormulaVariable>);
  std::vector<FLFormulaVariable*> storedVariables() const;

  FLFormulaInterface* owner_;
  std::vector<std::shared_ptr<FLFormulaVariable>> variables_;
};

void registerVariableClasses();  // Makes the classes of variables known to archives.

}  // namespace vr
