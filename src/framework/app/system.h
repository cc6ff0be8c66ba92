// What the engine asks the machine for, beyond the platform layer.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vr {

class Bitmap;
class CSyncObject;
class CWnd;

// ---- Settings. The application's own lie below its registry key, those for the machine are only read.
// What cannot be written throws CFileException; nothing is stored while the application has no names.
std::string QMGetAppProfileString(std::string_view section, std::string_view entry,
                                  std::string_view usual = {});
int32_t QMGetAppProfileInt(std::string_view section, std::string_view entry, int32_t usual);
void QMWriteAppProfileString(std::string_view section, std::string_view entry, std::string_view value);
void QMWriteAppProfileInt(std::string_view section, std::string_view entry, int32_t value);
std::string QMMakeMachineSettingsKey(
    std::string_view section);  // empty when the application has no names yet
std::string QMReadMachineString(std::string_view section, std::string_view entry,
                                std::string_view usual = {});
int32_t QMReadMachineInt(std::string_view section, std::string_view entry, int32_t usual);
// The user's regional settings, section "Intl".
std::string QMGetProfileString(std::string_view section, std::string_view entry, std::string_view usual = {});
int32_t QMGetProfileInt(std::string_view section, std::string_view entry, int32_t usual);

std::optional<std::string> QMGetLocaleInfo(uint32_t item, uint32_t locale = 0);  // platform/system/locale.h
std::string QMGetLocaleLanguageAbbrev(uint32_t locale = 0);  // "ENU"; empty for an unknown one
// The language that a host chose for its reports, by an environment variable: VRWLCID7 German, 9 English,
// 10 Spanish, 12 French, 16 Italian, 17 Japanese, 22 Portuguese. Of several the lowest counts; 0: none.
uint16_t QMFindLocaleAtom();

std::string QMGetModuleDirectory();              // with its last separator
std::string QMGetSpecialFolderPath(int folder);  // 5: the user's documents; empty when there is none
std::string QMGetPersonalFolder();
bool QMSpecialFolderAccessible(int folder, int mode);  // as access(2) has it
// Nothing here calls it. File dialogs ask WebFoldersAvailable, which finds those that are mounted.
constexpr bool QMHasWebFolders() {  // no desktop here shows web servers as folders
  return false;
}

// In bytes. It is always the same, and measures nothing. Nothing here calls it.
constexpr uint32_t QMGetAvailableMemory() {
  return 0x100000;
}

// A picture of the resources, whose black, greys and white become the present colours of buttons.
std::optional<Bitmap> QMLoadSysColorBitmap(std::string_view resourceName);
bool QMIsMDIClient(const CWnd&);

// Runs a program while the thread's windows go on working; no shell reads the arguments. Answers false if it
// did not start. A message to quit ends the wait, and stays for the main loop.
bool QMLaunchProcessAndWait(const std::vector<std::string>& arguments);
void QMWaitWithMessages(CSyncObject&);

}  // namespace vr
