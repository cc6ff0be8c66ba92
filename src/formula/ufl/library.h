// One file of user functions. What it exports is described in vrufl.h.
#pragma once
#include "formula/ufl/definition.h"
#include "framework/app/library.h"

namespace vr {

class FLUserFunctionLibrary final : public QMDLLModule,
                                    public std::enable_shared_from_this<FLUserFunctionLibrary> {
 public:
  FLUserFunctionLibrary(std::string path, int32_t versionGiven)
      : QMDLLModule(std::move(path)), versionGiven_(versionGiven) {}
  ~FLUserFunctionLibrary() override;

  // Appends the functions with a valid definition, a template and an example. Answers false if the library
  // lacks one of these lists.
  bool ReadFunctions(std::vector<FLUserFunctionDef>&);

  // Each call answers the library's own code.
  int32_t CallFunction(const FLUserFunctionDef&, UFParameterBlock&);
  int32_t CallResultSize(const FLUserFunctionDef&, UFSizeQuery&);
  int32_t SaveState(void* job, std::string& state);  // without the entry there is none
  int32_t RestoreState(void* job, std::string_view state);
  bool TakesMarkedTexts() const { return takesMarkedTexts_; }

  std::string ErrorRecovery(UFParameterBlock&, int32_t code);
  void StartJob(void* job) { startJob_(job); }
  void EndJob(void* job) { endJob_(job); }

  std::atomic<uint32_t> uses = 0;  // How often the formulas of all hosts use its functions.

 private:
  ErrorCode BindEntries() override;
  ErrorCode UnbindEntries() override;
  std::vector<UF5Definition> GetFunctionDefs();
  template <class Call>
  int32_t enter(Call);

  std::atomic<bool> takesMarkedTexts_ = false;
  const int32_t versionGiven_;  // told to UF5Initialize: the one that the file's name stands for

  // Behind the names: what a call answers when the library is not loaded; and for an entry that may be
  // missing, what it answers then.
  LibraryEntry<int32_t()> initialize_{*this, "UFInitialize", UFOutOfMemory, UFOk};
  LibraryEntry<int32_t(int32_t)> initialize5_{*this, "UF5Initialize", UFOutOfMemory, UFOk};
  LibraryEntry<int32_t()> terminate_{*this, "UFTerminate", UFOutOfMemory};
  LibraryEntry<uint16_t()> version_{*this, "UFGetVersion", 0};
  LibraryEntry<const UFDefinitions*()> definitions_{*this, "UFGetFunctionDefStrings", nullptr, nullptr};
  LibraryEntry<const UF5Definitions*()> definitions5_{*this, "UF5GetFunctionDefStrings", nullptr, nullptr};
  LibraryEntry<const UFTexts*()> templates_{*this, "UFGetFunctionTemplates", nullptr};
  LibraryEntry<const UFTexts*()> examples_{*this, "UFGetFunctionExamples", nullptr};
  LibraryEntry<const char*(UFParameterBlock*, int32_t)> errorRecovery_{*this, "UFErrorRecovery", nullptr};
  LibraryEntry<void(void*)> startJob_{*this, "UFStartJob"}, endJob_{*this, "UFEndJob"};
  LibraryEntry<int32_t(void*, const void**, uint32_t*)> saveState_{*this, "UF5SaveState", UFOutOfMemory,
                                                                   UFOk};
  LibraryEntry<int32_t(void*, const void*)> restoreState_{*this, "UF5RestoreState", UFOutOfMemory, UFOk};
  LibraryEntry<int32_t()> marked_{*this, "UFTakesMarkedTexts", 0, 0};
};

}  // namespace vr
