// The desktop mounts a web folder in the folder "gvfs" below XDG_RUNTIME_DIR, under a name that says where it
// comes from. Only the host is always there, and values are percent-encoded:
//
//   dav:host=example.com,port=8443,ssl=true,user=ann,prefix=%2Fshared%2Freports
#include "framework/choosers/web_folders.h"

#include <algorithm>
#include <charconv>
#include <filesystem>

#include "framework/base/text.h"
#include "platform/base/text.h"
#include "platform/system/file.h"
#include "platform/system/program.h"

namespace vr {
namespace {

using Nodes = std::vector<std::unique_ptr<QMShellFolderNode>>;
constexpr std::string_view kMountPrefix = "dav:";

std::string percentDecoded(std::string_view text) {
  std::string plain;
  for (size_t at = 0; at < text.size(); ++at) {
    const char* digits = text.data() + at + 1;
    uint8_t byte = 0;
    // "%2F" becomes "/", while a percent sign without two hex digits after it stays as it is, as
    // in "50%" or "%2x". The bound keeps both digits inside the text.
    const bool encoded = text[at] == '%' && at + 2 < text.size() &&
                         std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2;
    plain += encoded ? char(byte) : text[at];
    if (encoded) at += 2;
  }
  return plain;
}

// Empty: the name has no such setting.
std::string settingOf(const std::string& mountName, const std::string& key) {
  // With commas at both ends, the first and last settings are found like the others, and "host"
  // does not match a longer key that ends with it. The name must begin with the prefix, or substr
  // could throw.
  const std::string settings = "," + mountName.substr(kMountPrefix.size()) + ",";
  const size_t found = settings.find("," + key + "=");
  if (found == settings.npos) return {};
  const size_t start = settings.find('=', found) + 1;
  // Decoded after the cut, so an encoded comma does not end the value.
  return percentDecoded(settings.substr(start, settings.find(',', start) - start));
}

// Nothing is asked of the folders themselves, whose servers may be slow.
Nodes mountedWebFolders() {
  Nodes mounts;
  const std::string runtime = environmentVariable("XDG_RUNTIME_DIR").value_or("");
  // An unset variable gives an empty text and so no mounts.
  if (!runtime.starts_with('/')) return mounts;
  const std::string folder = runtime + "/gvfs";
  for (const std::string& mountName : filesIn(folder, std::string(kMountPrefix) + "*")) {
    const std::string host = settingOf(mountName, "host"), port = settingOf(mountName, "port");
    if (host.empty()) continue;
    std::string prefix = settingOf(mountName, "prefix");
    // Without this the text after the last slash would be empty. The example at the top is shown
    // as its host followed by "(reports)", and its address ends in ":8443/shared/reports". A
    // prefix of "/" alone counts as none.
    if (prefix.ends_with('/')) prefix.pop_back();
    QMShellFolderNode& mount = *mounts.emplace_back(std::make_unique<QMShellFolderNode>());
    mount.name = prefix.empty() ? host : host + " (" + prefix.substr(prefix.rfind('/') + 1) + ")";
    mount.address = (settingOf(mountName, "ssl") == "true" ? "https://" : "http://") + host +
                    (port.empty() ? "" : ":" + port) + prefix;
    mount.path = folder + "/" + mountName;
  }
  return mounts;
}

bool readEntries(const QMShellFolderNode& folder, Nodes& entries) {
  // An entry that cannot be examined, such as a broken link, sets just ofEntry and counts as no
  // folder. An error of the directory itself ends the loop, and the answer is false.
  std::error_code error, ofEntry;
  for (std::filesystem::directory_iterator file(folder.path, error), end; !error && file != end;
       file.increment(error)) {
    const std::string name = file->path().filename();
    if (name.starts_with('.')) continue;
    QMShellFolderNode& entry = *entries.emplace_back(std::make_unique<QMShellFolderNode>());
    entry.name = name;
    entry.address = folder.address + "/" + name;
    entry.path = file->path();
    entry.isFolder = file->is_directory(ofEntry);
  }
  return !error;
}

}  // namespace

bool WebFoldersAvailable() {
  return !mountedWebFolders().empty();
}

HRESULT QMShellFolderNode::Enumerate() {
  Nodes found;
  // Without a parent this is the root, which succeeds even if nothing is mounted. The nodes are
  // gathered in found, so a failure leaves the present children alone.
  if (!parent)
    found = mountedWebFolders();
  else if (!isFolder || !readEntries(*this, found))
    return E_FAIL;
  // The children point back to this node, so it must not move while they live.
  for (auto& child : found) child->parent = this;
  std::ranges::sort(found, [](const auto& a, const auto& b) {
    return a->isFolder != b->isFolder ? a->isFolder : QMStrCmpI(a->name, b->name) < 0;
  });
  // The earlier children and everything below them are destroyed here, and pointers to them with
  // them.
  children = std::move(found);
  return S_OK;
}

int QMShellFolderNode::FindChild(std::string_view sought) const {
  // The exact name goes first: with "A.rpt" and "a.rpt" both there, each is found under its own
  // name. The looser comparison decides only if no name fits exactly.
  auto found = std::ranges::find(children, sought, &QMShellFolderNode::name);
  if (found == children.end())
    found = std::ranges::find_if(children, [&](const auto& child) {
      return !QMStrCmpI(repairText(child->name), sought);  // as it is shown
    });
  return found == children.end() ? -1 : int(found - children.begin());
}

}  // namespace vr
