// The texts of the utility library, in the user's language.
//
// A strings library is a folder of resource scripts (docs/resources.md). Ours is res-mxlib beside this
// library, with its translations in subfolders such as "de". One that is installed apart is named like
// "stringres_de".
#pragma once
#include <optional>

#include "mxlib/text/string.h"
#include "platform/draw/bitmap.h"
#include "platform/res/resource.h"

namespace vr {

class SResManager {
 public:
  struct Module {
    SString path;
    Resources resources;
  };

  // Loads the strings library unless it is loaded. The first lookup of a text does that too.
  static void Init();
  // Tries the user's language and then English: each in the folder that is registered as "Path" of the key
  // "Shared Tools\Strings", then in the other folders. Only folders from which libraries may be loaded count.
  // Answers nothing if none loads, which is logged once in a process.
  static std::optional<Module> LoadLibrary(const SString& baseName);
  static SString GetLibraryPath();         // Empty while no strings library is loaded.
  static SString LoadString(uint32_t id);  // At most 256 characters; empty if there is no such text.

  // Loading answers the empty text, or nothing, if the module lacks the resource.
  static SString LoadHTML(const Resources& module, uint16_t id);
  static std::optional<Bitmap> LoadImage(const Resources& module, const SString& idOrName);
  static std::optional<Bitmap> LoadIcon(const Resources& module, const SString& idOrName);
  static std::optional<Bitmap> LoadCursor(const Resources& module, const SString& idOrName);
};

}  // namespace vr
