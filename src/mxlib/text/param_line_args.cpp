#include "mxlib/text/param_line_args.h"

#include <iostream>

#include "mxlib/log/assertion.h"

namespace vr {
namespace {

bool isSwitch(const SString& token) {
  return token.getAt(0) == '-' || token.getAt(0) == '/';
}

SString switchName(SString token) {
  while (isSwitch(token)) token.remove(0);
  return token;
}

// Answers one token at least: for an empty line, the empty one. Only blanks end a token. The white space that
// is skipped behind them may also have line breaks.
std::vector<SString> tokensOf(const SString& line) {
  std::vector<SString> tokens;
  SStringIterator walk(line);
  do {
    SStringIterator start = walk;
    while (!walk.isAtEnd() && !(*walk).isBlank()) ++walk;
    tokens.push_back(line.getSubString(start, walk));
    while ((*walk).isSpace()) ++walk;
  } while (!walk.isAtEnd());
  return tokens;
}

}  // namespace

CParamLineArgs::CParamLineArgs(int argc, const char* const* argv) {
  if (!argv || !argv[0]) return;
  m_programName = argv[0];
  std::vector<SString> tokens;
  while (*++argv) tokens.emplace_back(*argv);
  readSwitches(tokens);
}

CParamLineArgs::CParamLineArgs(const SString& line) {
  SAssert(!line.isEmpty(), "args != SString(\"\")");
  std::vector<SString> tokens = tokensOf(line);
  m_programName = switchName(tokens.front());  // "/prog" means prog too.
  SAssert(!m_programName.isEmpty(), "m_programName != SString(\"\")");
  readSwitches(std::span(tokens).subspan(1));
}

void CParamLineArgs::readSwitches(std::span<const SString> tokens) {
  for (size_t i = 0; i < tokens.size(); ++i) {
    if (!isSwitch(tokens[i])) continue;
    bool hasValue = i + 1 < tokens.size() && !isSwitch(tokens[i + 1]);
    SetAt(switchName(tokens[i]), hasValue ? tokens[i + 1] : SString());
  }
}

bool CParamLineArgs::GetValue(const SString& name, SString& value) const {
  SStringCaseInsensitive found;
  if (!Lookup(name, found)) return false;
  value = found;
  return true;
}

std::vector<std::string> CParamLineArgs::switchTokens() const {
  std::vector<std::string> tokens;
  SStringCaseInsensitive name, value;
  for (Iterator switches(*this); switches.Next(name, value);) {
    tokens.push_back("-" + name.native());
    if (!value.isEmpty()) tokens.push_back(value.native());
  }
  return tokens;
}

void CParamLineArgs::BuildArgv(int& argc, char**& argv) {
  try {
    std::vector<std::string> tokens = switchTokens();
    if (tokens.empty()) return;
    tokens.insert(tokens.begin(), m_programName.native());
    std::vector<char*> entries;
    for (auto& token : tokens) entries.push_back(token.data());
    entries.push_back(nullptr);
    builtTokens_.swap(tokens);
    builtVector_.swap(entries);
    argc = int(builtTokens_.size());
    argv = builtVector_.data();
  } catch (const std::bad_alloc&) {
    std::cerr << "Memory full\n";
  }
}

void CParamLineArgs::Dump(std::ostream& out) const {
  out << "Dumping.. parameters !\n";
  for (auto& token : switchTokens()) out << token << ' ';
  out << '\n';
}

void CParamLineArgs::RemoveAll() {
  MXMap::RemoveAll();
  builtVector_.clear();
  builtTokens_.clear();
}

}  // namespace vr
