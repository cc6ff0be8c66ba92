// User function libraries. They and the table of their functions belong to the process; an object of this
// class counts which of them the formulas of one host use.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "errors.h"

namespace vr {

struct FLLibrariesInUse {
  std::vector<std::string> names;  // in lower case, without folder and extension
  bool usesToWords = false;
};

class FLUserFunctionLibraries {
 public:
  FLUserFunctionLibraries();
  ~FLUserFunctionLibraries();

  // ---- The table. It is loaded on first use.
  static uint32_t IsAvailable();                                       // how many functions there are
  static std::optional<uint16_t> FindFunction(std::string_view name);  // asked for every name in a formula
  static void UnloadAll();

  // ---- States. A library is named by its file's title in lower case; a stored name may differ a little.
  static std::optional<std::string> FindLibraryByName(std::string_view stored);
  static ErrorCode SaveState(std::string_view library, void* job, std::string& bytes);
  static ErrorCode RestoreState(std::string_view library, void* job, std::string_view bytes);

  // ---- Counted by formulas that are in use.
  void AddFunctionUser(uint16_t index);
  void RemoveFunctionUser(uint16_t index);
  void AddUser();  // of ToWords
  void RemoveUser();
  ErrorCode ListLibrariesInUse(FLLibrariesInUse&);

  ErrorCode StartJob(void* job);
  void EndJob(void* job);
};

}  // namespace vr
