/*
 * Finds a font face for a LOGFONT, a family name or a single character, and lists the families
 * there are. A name is looked up among the substitutes, then in our own folders, then in the
 * system's; if that fails, pitch and family bits pick one of our fonts. Our six main families are
 * opened one by one when they are needed, and the system's folders are read only when a search
 * gets that far. Choices and fallbacks are remembered, so each search is done once. The functions
 * at the end pass requests on to the one Catalog and turn faces into names and descriptions.
 */
#include "platform/draw/font_catalog.h"

#include <unicode/uscript.h>

#include <filesystem>
#include <tuple>

#include "platform/base/error.h"
#include "platform/draw/line_breaks.h"
#include "platform/draw/scripts.h"
#include "platform/system/names.h"

namespace vr {
namespace {

// Fonts of our own, in the order in which they help out for missing characters. Every machine has them, so
// that reports look alike everywhere.
constexpr const char* kOwnFolders[] = {"/usr/share/fonts/truetype/liberation",
                                       "/usr/share/fonts/truetype/liberation2",
                                       "/usr/share/fonts/truetype/crosextra"};
constexpr std::string_view kSans = "Liberation Sans", kSerif = "Liberation Serif", kMono = "Liberation Mono",
                           kNarrow = "Liberation Sans Narrow", kCarlito = "Carlito", kCaladea = "Caladea";

// What stands for the names that reports use, whether or not a font of that name is installed too: a page
// must not break differently on a machine that has it.
struct Substitute {
  // A row counts only while its family is installed. In kUsualNames the same type is read the
  // other way round, from family to name.
  std::string_view name, family;
};
constexpr Substitute kSubstitutes[] = {
    {"Arial", kSans},
    {"Arial Narrow", kNarrow},
    {"Book Antiqua", kSerif},
    {"Bookman Old Style", kSerif},
    {"Calibri", kCarlito},
    {"Cambria", kCaladea},
    {"Candara", kCarlito},
    {"Century", kSerif},
    {"Century Gothic", kSans},
    {"Century Schoolbook", kSerif},
    {"Consolas", kMono},
    {"Constantia", kCaladea},
    {"Corbel", kCarlito},
    {"Courier", kMono},
    {"Courier New", kMono},
    {"Fixedsys", kMono},
    {"Garamond", kSerif},
    {"Georgia", kSerif},
    {"Helv", kSans},
    {"Helvetica", kSans},
    {"Helvetica Narrow", kNarrow},
    {"Lucida Console", kMono},
    {"Lucida Sans Unicode", kSans},
    {"Microsoft Sans Serif", kSans},
    {"MS Sans Serif", kSans},
    {"MS Serif", kSerif},
    {"MS Shell Dlg", kSans},
    {"MS Shell Dlg 2", kSans},
    {"Palatino Linotype", kSerif},
    {"Segoe UI", kSans},
    {"Small Fonts", kSans},
    {"System", kSans},
    {"Tahoma", kSans},
    {"Terminal", kMono},
    {"Times", kSerif},
    {"Times New Roman", kSerif},
    {"Tms Rmn", kSerif},
    {"Trebuchet MS", kSans},
    {"Verdana", kSans},
};

// Under these names our fonts stand in for those that are missing.
constexpr Substitute kUsualNames[] = {{"Arial", kSans}, {"Times New Roman", kSerif}, {"Courier New", kMono}};

// describe() goes through the bits, codePageOf() and scriptName() look for charSet. Each charSet
// has one row, so the first match is the only one.
constexpr struct {
  uint8_t codePageBit, charSet;  // codePageBit: in FontFace::codePages
  uint16_t codePage;
  std::string_view script;
} kCharSets[] = {
    {0, 0, 1252, "Western"},  {1, 238, 1250, "Central European"}, {2, 204, 1251, "Cyrillic"},
    {3, 161, 1253, "Greek"},  {4, 162, 1254, "Turkish"},          {5, 177, 1255, "Hebrew"},
    {6, 178, 1256, "Arabic"}, {7, 186, 1257, "Baltic"},           {8, 163, 1258, "Vietnamese"},
    {16, 222, 874, "Thai"},   {17, 128, 932, "Japanese"},         {18, 134, 936, "CHINESE_GB2312"},
    {19, 129, 949, "Hangul"}, {20, 136, 950, "CHINESE_BIG5"},     {21, 130, 1361, "Hangul(Johab)"},
    {31, 2, 1252, "Symbol"},
};

// The ending is compared in small letters, so "A.TTF" counts as well. Files ending in .ttc and
// .otc may hold several faces.
bool isFontFile(const std::filesystem::path& path) {
  std::string extension = lowerName(path.extension().native());
  return extension == ".ttf" || extension == ".otf" || extension == ".ttc" || extension == ".otc";
}

std::vector<std::string> systemFolders() {
  std::vector<std::string> folders = {"/usr/share/fonts", "/usr/local/share/fonts"};
  const char* home = getenv("HOME");
  // Without HOME, or with a relative path in it, only the two common folders are searched.
  if (home && *home == '/')
    folders.insert(folders.end(), {home + std::string("/.local/share/fonts"), home + std::string("/.fonts")});
  return folders;
}

std::vector<std::string> fontFilesIn(const std::string& folder) {
  std::vector<std::string> files;
  std::error_code error;
  // With an error code, a folder that does not exist gives an empty list instead of an exception.
  // An error on the way ends the walk but keeps the files found until then.
  std::filesystem::recursive_directory_iterator file(
      folder, std::filesystem::directory_options::skip_permission_denied, error);
  for (; !error && file != std::filesystem::recursive_directory_iterator(); file.increment(error))
    if (isFontFile(file->path())) files.push_back(file->path());
  // A directory lists its files in no certain order. Sorting fixes which face comes first, and the
  // first one wins wherever several fit equally well.
  std::sort(files.begin(), files.end());
  return files;
}

// Families by their name in small letters.
class Faces {
 public:
  void open(const std::vector<std::string>& files) {
    for (auto& path : files)
      for (auto& face : FontFace::open(path)) {
        // The family takes the bare pointer before all_ takes ownership. The face itself stays in
        // place when all_ grows, so the pointer remains good.
        families_[lowerName(face->family)].push_back(face.get());
        all_.push_back(std::move(face));
      }
  }
  // Null for an unknown key. A family that is found has at least one face, which closest() relies
  // on.
  const std::vector<const FontFace*>* family(const std::string& key) const {
    auto found = families_.find(key);
    return found == families_.end() ? nullptr : &found->second;
  }
  const std::vector<std::unique_ptr<FontFace>>& all() const { return all_; }
  const auto& families() const { return families_; }

 private:
  std::vector<std::unique_ptr<FontFace>> all_;
  std::map<std::string, std::vector<const FontFace*>> families_;
};

// A family of ours is opened when somebody first writes with it: most programs need one or two.
class OwnFamily {
 public:
  // "Liberation Sans" gives the key "liberation sans" and the file start "liberationsans-". The
  // hyphen keeps "LiberationSansNarrow-Regular.ttf" out of this family. key_ must be declared
  // before start_, which is made from it.
  explicit OwnFamily(std::string_view name) : key_(lowerName(name)), start_(key_ + "-") {
    std::erase(start_, ' ');
  }
  bool isCalled(const std::string& key) const { return key == key_; }
  // Only notes the path. Files must be handed over before the first call of faces(), which opens
  // the list once and does not look at it again.
  bool takeFile(const std::string& path) {  // "LiberationSans-Bold.ttf"
    const bool isOurs = lowerName(path.substr(path.rfind('/') + 1)).starts_with(start_);
    if (isOurs) files_.push_back(path);
    return isOurs;
  }
  const Faces& faces() {
    std::call_once(opened_, [this] { faces_.open(files_); });
    return faces_;
  }

 private:
  std::string key_, start_;
  std::vector<std::string> files_;
  std::once_flag opened_;
  Faces faces_;
};

// The parts are compared in order: slant first, then the side of kBoldWeight, then the distance in
// weight. For an upright 500, faces of 400 and 600 are equally far away, but 600 counts as bold,
// so 400 wins. The list must not be empty.
const FontFace* closest(const std::vector<const FontFace*>& faces, int weight, bool italic) {
  auto distance = [&](const FontFace* f) {
    bool wrongSide = (f->weight >= kBoldWeight) != (weight >= kBoldWeight);
    return std::tuple(f->italic != italic, wrongSide, std::abs(f->weight - weight));
  };
  return *std::min_element(faces.begin(), faces.end(),
                           [&](auto* a, auto* b) { return distance(a) < distance(b); });
}

// Answers the key of the family that is made for the character's script: "noto sans thai".
std::string familyOfScript(char32_t c) {
  UErrorCode status = U_ZERO_ERROR;
  // ICU writes names of several words with underscores, as in "Canadian_Aboriginal", while the
  // families have blanks.
  const char* script = uscript_getName(uscript_getScript(UChar32(c), &status));
  std::string name = "Noto Sans " + std::string(script ? script : "");
  std::ranges::replace(name, '_', ' ');
  return lowerName(name);
}

// The lock guards only the two maps of remembered answers. Opening files is guarded by once flags
// instead, so family() and all() may be called with or without the lock. Faces are never dropped,
// which keeps the pointers given out valid.
class Catalog {
 public:
  static Catalog& the() {
    static Catalog& catalog = *new Catalog;  // outlives everything that draws while the program ends
    return catalog;
  }

  const std::vector<const FontFace*>* family(std::string_view name) {
    // The comparison counts as 0 or 1 characters to skip: "@Arial" becomes "arial".
    std::string key = lowerName(name.substr(name.starts_with('@')));  // @: turned for vertical text
    // If the substitute is not installed, the search goes on with the name itself. A real Arial is
    // therefore used only where Liberation Sans is missing.
    for (auto& row : kSubstitutes)
      if (equalNames(key, row.name))
        if (auto* faces = ownFamily(lowerName(row.family))) return faces;
    if (auto* faces = ownFamily(key)) return faces;
    return system().family(key);
  }
  // A key of one of the six families is answered by that family alone, with null if it has no
  // files. Other keys are looked up among the remaining fonts of our folders.
  const std::vector<const FontFace*>* ownFamily(const std::string& key) {
    for (OwnFamily& family : own_)
      if (family.isCalled(key)) return family.faces().family(key);
    return others_.family(key);
  }

  const std::vector<const FontFace*>* familyLike(uint8_t pitchAndFamily) {
    enum { Pitch = 3, Fixed = 1, Family = 0xF0, Roman = 0x10, Modern = 0x30 };
    // The low two bits hold the pitch, the high four the family, and either can ask for a fixed
    // pitch. 0x30 gives kMono although its pitch bits are 0; 0x12 gives kSerif and 0x22 kSans.
    bool fixed = (pitchAndFamily & Pitch) == Fixed || (pitchAndFamily & Family) == Modern;
    auto ours = fixed ? kMono : (pitchAndFamily & Family) == Roman ? kSerif : kSans;
    if (auto* faces = ownFamily(lowerName(ours))) return faces;
    // The last resort is the first family by name in the first group that has one.
    for (const Faces* faces : all())
      if (!faces->families().empty()) return &faces->families().begin()->second;
    throw CResourceException("no font is installed: fonts-liberation");
  }

  FontChoice choose(const LOGFONT& font) {
    // Only what decides the face is in the key, so the sizes and the underline of a font do not
    // add entries. If familyLike() throws, the new entry stays without a face and the next call
    // tries again.
    std::tuple key(font.faceName, font.weight, font.italic, font.pitchAndFamily);
    std::lock_guard guard(lock_);
    auto [found, isNew] = chosen_.try_emplace(key);
    if (!isNew && found->second.face) return found->second;  // Without a face: no font was found last time.
    auto* faces = font.faceName.empty() ? nullptr : family(font.faceName);
    if (!faces) faces = familyLike(font.pitchAndFamily);
    const FontFace* face = closest(*faces, font.weight ? font.weight : 400, font.italic);
    // Imitation makes up for what the closest face lacks: asked for 700 where the family has only
    // 400, the choice is that face with embolden set.
    return found->second = {face, font.weight >= kBoldWeight && face->weight < kBoldWeight,
                            font.italic && !face->italic};
  }

  const FontFace* fallback(char32_t c, const FontFace& like) {
    std::lock_guard guard(lock_);
    auto [found, isNew] = fallbacks_.try_emplace({c, &like});
    // Null is remembered as well, so a character that no font has is searched for only once.
    if (isNew) found->second = findFallback(c, like);
    return found->second;
  }

  // The order matters: fontFamilies() keeps the first family of a name and familyLike() takes the
  // first that is there, so our own come before the system's.
  std::vector<const Faces*> all() {
    std::vector<const Faces*> all;
    for (OwnFamily& family : own_) all.push_back(&family.faces());
    all.insert(all.end(), {&others_, &system()});
    return all;
  }
  const Faces& system() {
    // This opens every font file in the system's folders, among them those of our own folders,
    // which lie below /usr/share/fonts. It is the slow step that the other lookups put off.
    std::call_once(scanned_, [this] {
      for (auto& folder : systemFolders()) system_.open(fontFilesIn(folder));
    });
    return system_;
  }

 private:
  Catalog() {
    std::vector<std::string> others;
    for (auto* folder : kOwnFolders)
      for (const std::string& path : fontFilesIn(folder))
        if (std::ranges::none_of(own_, [&](OwnFamily& family) { return family.takeFile(path); }))
          others.push_back(path);
    others_.open(others);
  }

  // A family of ours may be installed in two editions, of which one has more letters.
  static const FontFace* withLetter(const std::vector<const FontFace*>* family, char32_t c,
                                    const FontFace& like) {
    if (!family) return nullptr;
    // The style is settled first, then each face of exactly that weight and slant is asked for the
    // letter. If they all lack it the answer is null, even when another style has it.
    const FontFace* style = closest(*family, like.weight >= kBoldWeight ? 700 : 400, like.italic);
    for (const FontFace* face : *family)
      if (face->weight == style->weight && face->italic == style->italic && face->letter(c).glyph)
        return face;
    return nullptr;
  }

  const FontFace* findFallback(char32_t c, const FontFace& like) {
    // The family of the face itself comes first, as another edition of it may have the letter.
    // Only fonts from our own folders are asked here, so the system's need not be read.
    for (auto family : {std::string_view(like.family), kSans, kSerif, kMono, kCarlito, kCaladea})
      if (auto* face = withLetter(ownFamily(lowerName(family)), c, like)) return face;
    // Letters that join must come from one font, which has them all.
    if (needsShaping(c))
      if (auto* face = withLetter(system().family(familyOfScript(c)), c, like)) return face;
    // The letters of a Japanese word must come from one font, too. Some bold fonts have no more than the
    // kana.
    if (breaksAnywhere(c))
      for (auto& face : system().all()) {
        if (!face->letter(c).glyph) continue;
        // The first face with the letter settles the family, and the wanted style is then looked
        // for in it. If that style lacks the letter, the first face is used as it is, which keeps
        // the word in one family.
        const FontFace* styled = withLetter(system().family(lowerName(face->family)), c, like);
        return styled ? styled : face.get();
      }
    const bool bold = like.weight >= kBoldWeight;
    const FontFace* any = nullptr;
    for (auto& face : system().all()) {
      if (!face->letter(c).glyph) continue;
      // A face on the same side of bold and with the same slant wins at once. Otherwise the first
      // that has the letter at all is taken, and null if there is none.
      if ((face->weight >= kBoldWeight) == bold && face->italic == like.italic) return face.get();
      if (!any) any = face.get();
    }
    return any;
  }

  std::array<OwnFamily, 6> own_{OwnFamily(kSans),   OwnFamily(kSerif),   OwnFamily(kMono),
                                OwnFamily(kNarrow), OwnFamily(kCarlito), OwnFamily(kCaladea)};
  Faces others_, system_;  // others: what else lies in the folders of our own
  std::once_flag scanned_;
  std::mutex lock_;
  std::map<std::tuple<std::string, int32_t, bool, uint8_t>, FontChoice> chosen_;
  std::map<std::pair<char32_t, const FontFace*>, const FontFace*> fallbacks_;
};

FontFamily describe(std::string name, const FontFace& face) {
  enum { Fixed = 1, Variable = 2, Roman = 0x10, Swiss = 0x20, Modern = 0x30, Decorative = 0x50 };
  FontFamily family{std::move(name)};
  // Symbols outrank the fixed pitch, and that outranks serifs. A monospaced text font gives 0x31,
  // a proportional one without serifs 0x22.
  family.pitchAndFamily = uint8_t((face.fixedPitch ? Fixed : Variable) | (face.symbols      ? Decorative
                                                                          : face.fixedPitch ? Modern
                                                                          : face.serif      ? Roman
                                                                                            : Swiss));
  for (auto& row : kCharSets)
    if (face.codePages >> row.codePageBit & 1) family.charSets.push_back(row.charSet);
  // A font that names no code page counts as Western, so the list is never empty.
  if (family.charSets.empty()) family.charSets.push_back(0);
  return family;
}

}  // namespace

FontChoice chooseFace(const LOGFONT& font) {
  return Catalog::the().choose(font);
}

std::string faceNameFor(const LOGFONT& font) {
  std::string key = lowerName(font.faceName);
  // A name from the table comes back in the table's spelling, without a look at the font: "arial"
  // gives "Arial". For an unknown name that ends up with Liberation Sans, kUsualNames gives
  // "Arial" too.
  for (auto& row : kSubstitutes)
    if (equalNames(key, row.name)) return std::string(row.name);
  std::string family = chooseFace(font).face->family;
  if (equalNames(key, family)) return family;
  for (auto& row : kUsualNames)
    if (row.family == family) return std::string(row.name);
  return family;
}

std::vector<const FontFace*> facesOf(std::string_view faceName) {
  auto* faces = Catalog::the().family(faceName);
  return faces ? *faces : std::vector<const FontFace*>();
}

const FontFace* fallbackFace(char32_t c, const FontFace& like) {
  return Catalog::the().fallback(c, like);
}

std::vector<FontFamily> fontFamilies() {
  Catalog& catalog = Catalog::the();
  std::map<std::string, FontFamily> found;
  // Substituted names go in first, and emplace leaves an existing entry alone. An installed font
  // of such a name therefore does not change its description.
  for (auto& row : kSubstitutes)
    if (auto* faces = catalog.ownFamily(lowerName(row.family)))
      found.emplace(lowerName(row.name), describe(std::string(row.name), *closest(*faces, 400, false)));
  for (auto* faces : catalog.all())
    for (auto& [key, family] : faces->families()) {
      auto* regular = closest(family, 400, false);
      found.emplace(key, describe(regular->family, *regular));
    }
  std::vector<FontFamily> result;
  for (auto& [key, family] : found) result.push_back(std::move(family));
  return result;
}

std::string substituteFor(std::string_view faceName) {
  // The other fields keep their defaults, so an unknown name leads to kSans where that is
  // installed.
  LOGFONT font;
  font.faceName = faceName;
  return chooseFace(font).face->family;
}

uint32_t codePageOf(uint8_t charSet) {
  for (auto& row : kCharSets)
    if (row.charSet == charSet) return row.codePage;
  return 1252;
}

std::string_view scriptName(uint8_t charSet) {
  for (auto& row : kCharSets)
    if (row.charSet == charSet) return row.script;
  return {};
}

}  // namespace vr
