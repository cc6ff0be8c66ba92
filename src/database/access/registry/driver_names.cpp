#include "database/access/registry/driver_names.h"

#include <algorithm>
#include <array>

#include "database/access/file_location.h"
#include "framework/app/message.h"
#include "platform/system/library.h"
#include "platform/system/names.h"

namespace vr {
namespace {

// The ids of the texts for DBKnownDriverTypeName. Most of these drivers are not ours, but reports may name
// them.
constexpr struct {
  std::string_view driver;
  uint32_t textId;
} kDriverTypeNames[] = {
    {"XQBPDX.DLL", 21104},   {"XQBXBSE.DLL", 21105},  {"XQBJET.DLL", 21107},   {"XQBDFLEX.DLL", 21129},
    {"XQBBDE.DLL", 21106},   {"XQBDAO.DLL", 21108},   {"XQBBTRV.DLL", 21109},  {"XQCTBTRV.DLL", 21110},
    {"XQBACT.DLL", 21111},   {"XQIRACT.DLL", 21112},  {"XQIRACT3.DLL", 21149}, {"XQBBND.DLL", 21113},
    {"XQIRDAO.DLL", 21114},  {"XQCTDAO.DLL", 21115},  {"XQIRJET.DLL", 21116},  {"XQCTJET.DLL", 21117},
    {"XQSODBC.DLL", 21118},  {"XQSORACL.DLL", 21119}, {"XQSORA7.DLL", 21120},  {"XQSDB22.DLL", 21121},
    {"XQSGUPTA.DLL", 21122}, {"XQSNETW.DLL", 21123},  {"XQSMAPI.DLL", 21124},  {"XQSSYB10.DLL", 21125},
    {"XQSTRACK.DLL", 21126}, {"XQSWBLG.DLL", 21127},  {"XQSEVT.DLL", 21128},   {"XQSSQL.DLL", 21130},
    {"XQSSYBAS.DLL", 21131}, {"XQSDB2.DLL", 21132},   {"XQSADO.DLL", 21134},   {"XQSIFMX.DLL", 21133},
    {"XQSFS.DLL", 21165},    {"XQSMCUBE.DLL", 21135}, {"XQSOLAP.DLL", 21163},  {"XQSOLEDB.DLL", 21167},
    {"XQSOUTLK.DLL", 21166}, {"XQSRFC.DLL", 21164},   {"XQSNOTE.DLL", 21136},  {"XQSMSIIS.DLL", 21148},
};

constexpr struct {
  std::string_view mark;
  DBDriverFamily family;
} kFamilyMarks[] = {
    {"b", DBDriverFamily::File},       {"s", DBDriverFamily::Server},      {"o", DBDriverFamily::Olap},
    {"ir", DBDriverFamily::Directory}, {"ct", DBDriverFamily::Dictionary},
};

bool isOneOfDrivers(std::string_view name, std::initializer_list<std::string_view> drivers) {
  return std::ranges::any_of(drivers, [&](std::string_view driver) { return equalNames(name, driver); });
}

// Whether the name goes on with these small letters behind its first two characters.
bool hasDriverMark(std::string_view name, std::string_view mark) {
  return name.size() > 2 && lowerName(name.substr(2)).starts_with(mark);
}

// Whether the driver is offered a file with this extension.
bool driverTakesPath(std::string_view driver, std::string_view path) {
  auto extensionIs = [&](std::string_view extension) {
    return hasFileExtension(path, extension);
  };
  if (DBDriverFamilyOf(driver) == DBDriverFamily::Dictionary)
    return extensionIs("DDF") || isOneOfDrivers(driver, {"XQCTBTRV.DLL", "XQCTGOXA.DLL", "XQCTJET.DLL"});
  if (equalNames(driver, "XQIRYU.DLL")) return extensionIs("OVD");
  if (equalNames(driver, "XQIRJET.DLL"))
    return std::ranges::none_of(std::array{"DB", "DBF", "DDF", "OVD"}, extensionIs);
  return true;
}

}  // namespace

DBDriverFamily DBDriverFamilyOf(std::string_view name) {
  for (const auto& row : kFamilyMarks)
    if (hasDriverMark(name, row.mark)) return row.family;
  return DBDriverFamily::Other;
}

std::string DBLogicalDriverName(std::string_view name) {
  std::string logical(name.substr(0, name.find('.')));
  for (char& c : logical) c = upperLetter(c);
  if (logical.size() > 1 && logical[1] == '2') logical[1] = 'Q';
  return logical + ".DLL";
}

bool DBDriverNamesMatch(std::string_view a, std::string_view b) {
  auto comparable = [](std::string_view name) {
    std::string stem = lowerName(name.substr(0, name.find('.')));
    if (stem.size() > 1) stem[1] = 'x';
    return stem;
  };
  return comparable(a) == comparable(b);
}

std::optional<std::string> DBKnownDriverTypeName(std::string_view name) {
  for (const auto& row : kDriverTypeNames)
    if (equalNames(name, row.driver)) return QMLoadString(row.textId);
  return {};
}

bool DBKnownDriverIsListed(std::string_view name) {
  // None of these is ours. Where one is installed, it reads the tables that were made with it, and is not
  // offered for others.
  const bool isHidden = isOneOfDrivers(
      name, {"XQBACT.DLL", "XQBACT3.DLL", "XQBBTRV.DLL", "XQBDAO.DLL", "XQBJET.DLL", "XQCTDAO.DLL",
             "XQCTJET.DLL", "XQBBND.DLL", "XQSQOF.DLL", "XQSVUNE.DLL", "XQSEXSR.DLL"});
  const DBDriverFamily family = DBDriverFamilyOf(name);
  return name.size() >= 4 && !isHidden && family != DBDriverFamily::Other && family != DBDriverFamily::Olap;
}

bool DBIsBtrieveDriver(std::string_view name) {
  return equalNames(name, "XQBBTRV.DLL");
}

bool DBIsJetDriver(std::string_view name) {
  return isOneOfDrivers(name, {"XQBJET.DLL", "XQBDAO.DLL"});
}

bool DBIsJetDirectoryDriver(std::string_view name) {
  return isOneOfDrivers(name, {"XQIRJET.DLL", "XQIRDAO.DLL"});
}

bool DBIsRecordSetDriver(std::string_view name) {
  return hasDriverMark(name, "sado");
}

std::vector<std::string> DBOrderKnownDrivers(const std::vector<std::string>& files) {
  std::vector<std::string> known;
  for (const std::string& file : files) {
    std::string name = DBLogicalDriverName(libraryTitle(file));
    if (std::ranges::find(known, name) == known.end()) known.push_back(std::move(name));
  }
  // Of the two drivers for one kind of file, the newer is tried first.
  auto isNewer = [](const std::string& name) {
    return name.find("DAO") != name.npos;
  };
  for (auto older = known.begin(); older != known.end(); ++older) {
    if (older->find("JET") == older->npos) continue;
    if (auto newer = std::find_if(older + 1, known.end(), isNewer); newer != known.end())
      std::iter_swap(older, newer);
  }
  return known;
}

std::vector<std::string> DBDriversForPath(std::vector<std::string> known, DBDriverFamily family,
                                          std::string_view path) {
  std::erase_if(known, [&](const std::string& name) {
    return DBDriverFamilyOf(name) != family || !driverTakesPath(name, path);
  });
  // These are tried first, in this order; for a .dbf file the third comes before the second.
  std::array<std::string_view, 4> preferred = {"XQBIDAPI.DLL", "XQBBDE.DLL", "XQBXBSE.DLL", "XQCTBTRV.DLL"};
  if (hasFileExtension(path, "DBF")) std::swap(preferred[1], preferred[2]);
  std::ranges::stable_sort(known, {},
                           [&](const std::string& name) { return std::ranges::find(preferred, name); });
  return known;
}

}  // namespace vr
