/*
 * Gives the engine settings, locale data, folders, pictures and waits through short calls on the
 * platform layer. Settings meet in readText, readNumber and write, which take their path from
 * QMMakeMachineSettingsKey; user and machine functions differ only in the registry root they pass.
 * Both waits alternate between waitServingWindows and serveThreadMessages, so neither blocks the
 * calling thread's messages for long.
 */
#include "framework/app/system.h"

#include <unistd.h>

#include <span>

#include "framework/app/module_app.h"
#include "framework/base/number_text.h"
#include "framework/base/path.h"
#include "framework/draw/button_colours.h"
#include "platform/draw/bitmap.h"
#include "platform/system/library.h"
#include "platform/system/locale.h"
#include "platform/system/names.h"
#include "platform/system/program.h"
#include "platform/system/registry.h"
#include "platform/window/application.h"
#include "platform/window/image_list.h"
#include "platform/window/wait_cursor.h"

namespace vr {
namespace {

// Keys ignore letter case, so the user's settings and the machine's have one path.
std::string readText(RegistryRoot root, std::string_view section, std::string_view entry,
                     std::string_view usual) {
  // An empty key means that the application has no names yet; the registry is then not asked and
  // the caller's usual text is the answer.
  std::string key = QMMakeMachineSettingsKey(section);
  return (key.empty() ? std::nullopt : registryText(root, key, entry)).value_or(std::string(usual));
}

// The registry holds unsigned numbers. The casts here and in QMWriteAppProfileInt undo each other,
// so -1 is stored as 0xFFFFFFFF and read back as -1.
int32_t readNumber(RegistryRoot root, std::string_view section, std::string_view entry, int32_t usual) {
  std::string key = QMMakeMachineSettingsKey(section);
  return key.empty() ? usual : int32_t(registryNumber(root, key, entry).value_or(uint32_t(usual)));
}

// The root is fixed: even an entry that was read from the machine's settings is written to the
// user's.
void write(std::string_view section, std::string_view entry, RegistryValue value) {
  std::string key = QMMakeMachineSettingsKey(section);
  if (!key.empty()) setRegistryValue(HKEY_CURRENT_USER, key, entry, std::move(value));
}

// Sections other than "Intl" have no source here, so their callers get the usual value.
std::optional<std::string> profileEntry(std::string_view section, std::string_view entry) {
  return equalNames(section, "Intl") ? internationalSetting(entry) : std::nullopt;
}

// Hands the thread's own messages to the application. The one to quit stays for the main loop: then false.
bool serveThreadMessages() {
  // PeekMessage with false leaves the message in the queue. The loop therefore depends on
  // PumpMessage to take it out, and must stop when there is no application to do so.
  for (Msg m; PeekMessage(m, false);) {
    if (m.id == WM_QUIT) return false;
    QMModuleApp* app = QMGetModuleApp();
    if (!app) break;
    app->PumpMessage();
  }
  return true;
}

constexpr uint32_t kMessageInterval = 40;  // Milliseconds between two looks for the thread's own messages.

}  // namespace

// ---- Settings

std::string QMMakeMachineSettingsKey(std::string_view section) {
  // With the names "Vendor" and "Viewer", section "Options" gives SOFTWARE\Vendor\Viewer\Options.
  // The root is not part of it.
  QMModuleApp* app = QMGetModuleApp();
  if (!app || app->registryKey.empty() || app->profileName.empty()) return {};
  return "SOFTWARE\\" + app->registryKey + "\\" + app->profileName + "\\" + std::string(section);
}

std::string QMGetAppProfileString(std::string_view section, std::string_view entry, std::string_view usual) {
  return readText(HKEY_CURRENT_USER, section, entry, usual);
}

int32_t QMGetAppProfileInt(std::string_view section, std::string_view entry, int32_t usual) {
  return readNumber(HKEY_CURRENT_USER, section, entry, usual);
}

void QMWriteAppProfileString(std::string_view section, std::string_view entry, std::string_view value) {
  write(section, entry, std::string(value));
}

void QMWriteAppProfileInt(std::string_view section, std::string_view entry, int32_t value) {
  write(section, entry, uint32_t(value));
}

std::string QMReadMachineString(std::string_view section, std::string_view entry, std::string_view usual) {
  return readText(HKEY_LOCAL_MACHINE, section, entry, usual);
}

int32_t QMReadMachineInt(std::string_view section, std::string_view entry, int32_t usual) {
  return readNumber(HKEY_LOCAL_MACHINE, section, entry, usual);
}

std::string QMGetProfileString(std::string_view section, std::string_view entry, std::string_view usual) {
  return profileEntry(section, entry).value_or(std::string(usual));
}

int32_t QMGetProfileInt(std::string_view section, std::string_view entry, int32_t usual) {
  auto text = profileEntry(section, entry);
  // The usual number replaces only a missing setting; a text that is there goes to QMAtoi,
  // whatever it holds.
  return text ? QMAtoi(*text) : usual;
}

// ---- Languages

std::optional<std::string> QMGetLocaleInfo(uint32_t item, uint32_t locale) {
  // A language alone, such as 7 for German, means that of its first country: 0x407, Germany.
  constexpr uint32_t kFirstCountry = 0x400;
  // 0 stays as it is, and so does LOCALE_INVARIANT, which lies below 0x400 but is no language
  // without a country. 9 becomes 0x409.
  bool isBareLanguage = locale && locale < kFirstCountry && locale != LOCALE_INVARIANT;
  return GetLocaleInfo(isBareLanguage ? locale | kFirstCountry : locale, item);
}

std::string QMGetLocaleLanguageAbbrev(uint32_t locale) {
  return QMGetLocaleInfo(LOCALE_SABBREVLANGNAME, locale).value_or("");
}

uint16_t QMFindLocaleAtom() {
  static constexpr struct {
    const char* name;
    uint16_t language;
  } kAtoms[] = {{"VRWLCID7", 7},   {"VRWLCID9", 9},   {"VRWLCID10", 10}, {"VRWLCID12", 12},
                {"VRWLCID16", 16}, {"VRWLCID17", 17}, {"VRWLCID22", 22}};
  // The table ascends, so the first match is the lowest language. Only the presence of a variable
  // counts, not its value.
  for (auto& atom : kAtoms)
    if (environmentVariable(atom.name)) return atom.language;
  return 0;
}

// ---- Folders

std::string QMGetModuleDirectory() {
  return folderOf(modulePath());
}

std::string QMGetSpecialFolderPath(int folder) {
  return specialFolder(SpecialFolder(folder));
}

std::string QMGetPersonalFolder() {
  return specialFolder(SpecialFolder::Documents);
}

bool QMSpecialFolderAccessible(int folder, int mode) {
  // Without such a folder the path is empty, for which access fails, so the answer is false.
  return access(QMGetSpecialFolderPath(folder).c_str(), mode) == 0;
}

// ---- Windows and programs

std::optional<Bitmap> QMLoadSysColorBitmap(std::string_view resourceName) {
  std::optional<Bitmap> bitmap = LoadBitmap(resourceName);
  if (!bitmap) return {};
  return withButtonColours(std::move(*bitmap));
}

bool QMIsMDIClient(const CWnd& window) {
  return equalNames(window.GetClassName(), "MDICLIENT");
}

bool QMLaunchProcessAndWait(const std::vector<std::string>& arguments) {
  // Lives until the function returns, so the wait cursor covers the start of the program as well
  // as the wait.
  CWaitCursor waiting;
  Program program(arguments);
  if (!program) return false;
  // Messages are served before each wait, and a negative answer starts another round. The loop
  // ends when the program has ended or a message to quit is found; the answer is true in both
  // cases.
  while (serveThreadMessages() && waitServingWindows({&program.ended()}, kMessageInterval) < 0) {
  }
  return true;
}

void QMWaitWithMessages(CSyncObject& object) {
  while (waitServingWindows({&object}, kMessageInterval) < 0) serveThreadMessages();
}

}  // namespace vr
