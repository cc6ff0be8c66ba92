// A driver library that a test plays itself.
//
//   PuppetDriver puppet("x2btest", {1, 12});  // "XQBTEST.DLL" can be loaded now, and is of that version
//   puppet.omit("OpenSession");               // before it is loaded, as is defining
//   puppet.define<file_entry::CloseDataFile>("CloseDataFile", [&](DriverHandle* file, DriverMessage) {...});
//   ...
//   CHECK(puppet.calls() == "InitPhysicalDatabase CloseDataFile");
//
// It has every entry of every kind. Those that the test does not define succeed and touch nothing. While it
// lives, it is the only puppet, and the registry is one of its own.
#pragma once
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <type_traits>
#include <vector>

#include "database/drivers/driver_dll.h"
#include "support/folder.h"

class PuppetDriver {
 public:
  PuppetDriver(std::string_view libraryName, vr::DriverVersion);
  ~PuppetDriver();

  // The same entries answer under a second name too, as those of a driver's companion.
  void addLibrary(std::string_view libraryName);
  void omit(const char* entry) { entries_[entry] = nullptr; }
  // A body that answers nothing succeeds.
  template <class Signature, class Body>
  void define(const char* entry, Body body) {
    Defined<Signature, Body>::name = entry;
    Defined<Signature, Body>::body.emplace(std::move(body));
    entries_[entry] = reinterpret_cast<void*>(&Defined<Signature, Body>::call);
  }
  void declareThreadSafe();

  // The entries that were called since the last time, other than the version entry, with blanks between them.
  std::string calls();

 private:
  // Every lambda has a type of its own, and so gets a function of its own.
  template <class Signature, class Body>
  struct Defined;
  template <class Body, class... A>
  struct Defined<vr::DriverCode(A...), Body> {
    static inline const char* name;
    static inline std::optional<Body> body;
    static vr::DriverCode call(A... arguments) {
      note(name);
      if constexpr (std::is_void_v<std::invoke_result_t<Body, A...>>) {
        (*body)(arguments...);
        return vr::DriverCode::Ok;
      } else {
        return (*body)(arguments...);
      }
    }
  };
  static void note(const char* entry);
  static void* find(const char* entry, void* byDefault);

  TestFolder folder_;
  std::vector<vr::Library> libraries_;
  const vr::DriverVersion version_;
  std::map<std::string, void*> entries_;
  std::mutex mutex_;
  std::string calls_;
};

// Defines an entry whose signature has the entry's name.
#define DEFINE_ENTRY(puppet, kind, name, ...) (puppet).define<vr::kind::name>(#name, __VA_ARGS__)
