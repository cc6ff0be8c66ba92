// User function libraries. They and the table of their functions belong to the process; an object of this
// class counts which of them the formulas of one host use.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "errors.h"
#include "framework/base/ref.h"

namespace vr {

class FLUserFunctionLibrary;
class FLUserFunctionState;
struct FLUserFunctionDef;
using FLUserFunctionStates = std::vector<Ref<FLUserFunctionState>>;

struct FLLibrariesInUse {
  std::vector<std::string> names;  // in lower case, without folder and extension
  bool usesToWords = false;
};

class FLUserFunctionLibraries {
 public:
  FLUserFunctionLibraries();
  FLUserFunctionLibraries(const FLUserFunctionLibraries&) = delete;
  ~FLUserFunctionLibraries();

  // ---- The table. It is loaded on first use, and what it hands out is good until it is unloaded.
  static bool AreLoaded();
  static uint32_t IsAvailable();                                       // how many functions there are
  static std::optional<uint16_t> FindFunction(std::string_view name);  // asked for every name in a formula
  static const FLUserFunctionDef* GetFunction(uint16_t index);  // Answers null if there is no such function.
  static std::string GetFunctionTemplate(uint16_t index);
  static std::string GetFunctionExample(uint16_t index);  // indented, from its first letter on
  static void UnloadAll();

  // The error for what a library answered; it becomes the current one.
  static ErrorCode MapLibraryCode(int32_t code);

  // ---- States. A library is named by its file's title in lower case; of a stored name the second character
  // does not count, since it may be another one than all libraries have here.
  static std::optional<std::string> FindLibraryByName(std::string_view stored);
  static ErrorCode SaveState(std::string_view library, void* job, std::string& bytes);
  static ErrorCode RestoreState(std::string_view library, void* job, std::string_view bytes);

  // ---- Counted by formulas that are in use.
  void AddFunctionUser(uint16_t index);
  void RemoveFunctionUser(uint16_t index);
  void AddUser();  // Counts a user of ToWords.
  void RemoveUser();
  ErrorCode ListLibrariesInUse(FLLibrariesInUse&);

  // ---- Jobs. The states are of the libraries whose functions with a state are in use.
  ErrorCode StartJob(void* job);  // Also called ResetForContext.
  void EndJob(void* job);         // Libraries hear of it only while some formula uses a function of any.
  ErrorCode CaptureStates(void* job, FLUserFunctionStates&) const;  // none after a failure
  static ErrorCode RestoreStates(void* job, const FLUserFunctionStates&);

 private:
  struct Use {
    uint32_t count = 0;
    std::weak_ptr<FLUserFunctionLibrary> library;
  };
  std::vector<std::string> librariesWithState() const;

  std::map<uint16_t, Use> uses_;  // by function
  uint32_t users_ = 0;
};

}  // namespace vr
