// A program's parameter line: its name, and switches whose names ignore letter case.
//
//   prog -logLevel 3 /quiet --name value
//
// A switch begins with minus signs or slashes. The next token is its value unless it is a switch too. Other
// tokens are ignored, and of two switches with one name the later counts.
#pragma once
#include <iosfwd>
#include <span>
#include <vector>

#include "mxlib/text/compare.h"
#include "mxlib/text/containers.h"

namespace vr {

class CParamLineArgs : public MXMap<SStringCaseInsensitive, SStringCaseInsensitive> {
 public:
  // The vector ends at its null entry, whatever the count.
  CParamLineArgs(int argc, const char* const* argv);
  explicit CParamLineArgs(const SString& line);  // Blanks separate the tokens; there is no quoting.
  CParamLineArgs(const CParamLineArgs&) = delete;

  const SString& GetProgramName() const { return m_programName; }
  // Answers false if the switch was not given. One without a value has the empty text.
  bool GetValue(const SString& name, SString& value) const;
  // Answers the line as a vector that ends with null, the switches in the order of their names. It is valid
  // until the next call or RemoveAll. Without switches or memory the outputs stay as they are.
  void BuildArgv(int& argc, char**& argv);
  void Dump(std::ostream&) const;
  void RemoveAll() override;

 private:
  void readSwitches(std::span<const SString> tokens);
  std::vector<std::string> switchTokens() const;

  SString m_programName;
  std::vector<std::string> builtTokens_;
  std::vector<char*> builtVector_;
};

}  // namespace vr
