#include "mxlib/system/helpers.h"

#include <cerrno>
#include <filesystem>

#include "platform/com/bstr.h"
#include "platform/com/error_info.h"

namespace vr {

SString GetSystemErrorText(uint32_t code) {
  return std::generic_category().message(code == kLastSystemError ? errno : int(code));
}

SString GetComErrorText(uint32_t code) {
  ComPtr<IErrorInfo> info;
  Bstr description;
  if (GetErrorInfo(0, info.out()) == S_OK && info->GetDescription(description.out()) == S_OK)
    return description.text();
  return GetSystemErrorText(code);
}

SPathParts SplitPath(const SString& path) {
  std::filesystem::path whole = path.native();
  return {.folder = std::filesystem::path(whole).remove_filename().string(),
          .name = whole.stem().string(),
          .extension = whole.extension().string()};
}

SString MakePath(const SPathParts& parts) {
  SString path = parts.folder;
  if (!path.isEmpty() && !path.native().ends_with('/')) path += "/";
  path += parts.name;
  if (!parts.extension.isEmpty() && !parts.extension.native().starts_with('.')) path += ".";
  return path + parts.extension;
}

}  // namespace vr
