// Random programs in both syntaxes, with nested loops, choices, exits, arrays and side effects in operands.
// They come to what a plain interpreter makes of them.
#include <array>
#include <climits>
#include <cmath>

#include "support/formula_outcome.h"
#include "support/seeds.h"
#include "support/test_pch.h"
#include "together/chance.h"

using namespace vr;

namespace {

struct TooLong {};
// Thrown by an exit and caught by the nearest loop of its kind. Loops of the other kind let it
// pass, so an "exit while" within a for loop leaves that one too.
struct ExitWhile {};
struct ExitFor {};

constexpr const char* kVariables[] = {"a", "b", "i", "k"};

struct ProgramState {
  double values[std::size(kVariables)] = {};
  std::array<double, 3> elements = {};  // of the array x, which has at least these
  // Loop rounds and arithmetic use this up, so a program that would run forever ends here with
  // TooLong.
  int stepsLeft = 2000;

  // Counts one step and passes the result on. The bound of 1e6 keeps results small enough for a
  // double to hold them as exact whole numbers.
  double step(double result = 0) {
    if (--stepsLeft < 0 || std::fabs(result) > 1e6) throw TooLong();
    return result;
  }
};

// A part of a program as it is written, and what it does. A truth is 0 or 1, and a statement has no value.
struct ProgramPart {
  std::string text;
  std::function<double(ProgramState&)> run;
};
using P = ProgramPart;
using S = ProgramState;

// Draws a program and builds its text and its meaning side by side: each method returns both for
// one construct, made from the parts it has drawn. The two must change together, or the test
// compares different programs.
class ProgramMaker {
 public:
  ProgramMaker(Chance& chance, FLSyntax syntax) : chance_(chance), isBasic_(syntax == FLSyntax::Basic) {}

  // The function holds copies of the parts, so it stays valid after this method returns.
  P block(int depth) {
    std::vector<P> parts;
    std::string text;
    for (uint32_t left = 1 + chance_.below(3); left; --left) {
      parts.push_back(statement(depth));
      text += (text.empty() ? "" : isBasic_ ? "\n" : "; ") + parts.back().text;
    }
    return {isBasic_ ? text : "(" + text + ")", [parts](S& state) {
              for (const P& part : parts) part.run(state);
              return 0;
            }};
  }

 private:
  P number(int depth) {
    const uint32_t which = chance_.below(std::size(kVariables));
    // The depth can be below 0 here, since truth(0) asks for numbers of depth -1.
    if (depth <= 0 || chance_.oneIn(3)) {
      const int literal = int(chance_.below(9));
      if (chance_.oneIn(3))
        return {std::to_string(literal), [=](S&) {
                  return literal;
                }};
      return {kVariables[which], [=](S& state) {
                return state.values[which];
              }};
    }
    // Declared one after the other, not drawn as arguments of one call, whose order C++ leaves
    // open. So a seed gives the same program everywhere.
    const P left = number(depth - 1), right = number(depth - 1);
    // Choices, assignments and statements within an expression are written in the Vantrel syntax
    // only. Basic gets differences and products.
    switch (chance_.below(isBasic_ ? 2 : 5)) {
      case 0:
        return {"(" + left.text + " - " + right.text + ")", [=](S& state) {
                  // The left operand is taken first because the right one may assign to a variable
                  // that it reads. With a at 0, "(a - (a := 3))" is 0 - 3, so -3.
                  const double first = left.run(state);
                  return state.step(first - right.run(state));
                }};
      case 1:
        return {"(" + left.text + " * " + right.text + ")", [=](S& state) {
                  const double first = left.run(state);
                  return state.step(first * right.run(state));
                }};
      case 2: {
        const P test = truth(depth - 1);
        return {"(if " + test.text + " then " + left.text + " else " + right.text + ")", [=](S& state) {
                  return test.run(state) ? left.run(state) : right.run(state);
                }};
      }
      case 3:
        return {std::string("(") + kVariables[which] + " := " + left.text + ")", [=](S& state) {
                  return state.values[which] = left.run(state);
                }};
      default: {
        // The statement can be an exit, which then leaves the loop from the middle of a
        // computation.
        const P before = statement(depth - 1);
        return {"(" + before.text + "; " + left.text + ")", [=](S& state) {
                  before.run(state);
                  return left.run(state);
                }};
      }
    }
  }

  P truth(int depth) {
    if (depth <= 0 || chance_.oneIn(2)) {
      const P left = number(depth - 1), right = number(depth - 1);
      return {"(" + left.text + " < " + right.text + ")", [=](S& state) {
                const double first = left.run(state);
                return first < right.run(state);
              }};
    }
    const P left = truth(depth - 1), right = truth(depth - 1);
    // The whole needs no parentheses: what follows is either in parentheses or begins with "not"
    // itself.
    if (chance_.oneIn(3))
      return {"not " + left.text, [=](S& state) {
                return !left.run(state);
              }};
    // The second operand runs only if the first leaves the answer open. An assignment within it
    // then must not happen in the formula either.
    if (chance_.oneIn(2))
      return {"(" + left.text + " and " + right.text + ")", [=](S& state) {
                return left.run(state) && right.run(state);
              }};
    return {"(" + left.text + " or " + right.text + ")", [=](S& state) {
              return left.run(state) || right.run(state);
            }};
  }

  P statement(int depth) {
    const uint32_t which = chance_.below(std::size(kVariables));
    const std::string assigned = kVariables[which] + std::string(isBasic_ ? " = " : " := ");
    // At depth 0 only an assignment is left, which ends the recursion.
    switch (depth > 0 ? chance_.below(10) : 0) {
      case 7: return selection(depth);
      case 8: {
        // Bodies of depth 0 are single assignments, so the Basic form fits on one line.
        const P test = truth(depth - 1), body = statement(0), otherwise = statement(0);
        return {isBasic_ ? "If " + test.text + " Then " + body.text + " Else " + otherwise.text
                         : "if " + test.text + " then " + body.text + " else " + otherwise.text,
                [=](S& state) {
                  return test.run(state) ? body.run(state) : otherwise.run(state);
                }};
      }
      case 9: return arrayStep(depth, which, assigned);
      case 1: {
        const P test = truth(depth - 1), body = block(depth - 1);
        // The closing 0 gives the choice a number as its value, whatever statement the block ends
        // with.
        return {isBasic_ ? "If " + test.text + " Then\n" + body.text + "\nEnd If"
                         : "if " + test.text + " then (" + body.text + "; 0)",
                [=](S& state) {
                  return test.run(state) ? body.run(state) : 0;
                }};
      }
      case 2: return whileLoop(depth);
      case 3: return doLoop(depth);
      case 4: return forLoop(depth, which, assigned);
      case 5:
        // An exit is drawn only inside a loop that it can leave. Elsewhere the statement becomes
        // an assignment.
        if (whileLoops_)
          return {isBasic_ ? "Exit Do" : "exit while", [](S&) -> double {
                    throw ExitWhile();
                  }};
        break;
      case 6:
        if (forLoops_)
          return {isBasic_ ? "Exit For" : "exit for", [](S&) -> double {
                    throw ExitFor();
                  }};
        break;
      default: break;
    }
    const P value = number(depth - 1);
    return {assigned + value.text, [=](S& state) {
              return state.values[which] = value.run(state);
            }};
  }

  // The first case that has the value counts, and the value is computed once.
  P selection(int depth) {
    const P value = number(depth - 1);
    std::string text = isBasic_ ? "Select Case " + value.text + "\n" : "select " + value.text;
    struct Case {
      int from, to;
      P body;
    };
    std::vector<Case> cases;
    for (uint32_t left = 1 + chance_.below(3); left; --left) {
      // A length of 0 to 2 reaches that far beyond the first value, and 3 means no upper end. From
      // 4, the labels are "4", "4, 5", "4 to 6" and "is >= 4".
      const int from = int(chance_.below(9)), length = int(chance_.below(4));
      cases.push_back({from, length == 3 ? INT_MAX : from + length, block(depth - 1)});
      const std::string first = std::to_string(from);
      const std::string labels = length == 3   ? "is >= " + first
                                 : length == 2 ? first + " to " + std::to_string(from + 2)
                                 : length      ? first + ", " + std::to_string(from + 1)
                                               : first;
      text += isBasic_ ? "Case " + labels + "\n" + cases.back().body.text + "\n"
                       : " case " + labels + ": (" + cases.back().body.text + "; 0)";
    }
    const P otherwise = block(depth - 1);
    text +=
        isBasic_ ? "Case Else\n" + otherwise.text + "\nEnd Select" : " default: (" + otherwise.text + "; 0)";
    return {text, [=](S& state) {
              const double now = value.run(state);
              // One test serves all forms of labels. It fits the list "4, 5" too, because the
              // values are whole numbers and none lies between the two.
              for (const Case& c : cases)
                if (now == c.from || now == c.to || (now > c.from && now < c.to)) return c.body.run(state);
              return otherwise.run(state);
            }};
  }

  // Stores into an element, perhaps of an array that has just got another size, and reads another one.
  P arrayStep(int depth, uint32_t which, const std::string& assigned) {
    const P value = number(depth - 1);
    // Both indexes are 0 to 2 and are written one higher. The array never has fewer than 3
    // elements, so they fit whatever size was set last.
    const size_t size = 3 + chance_.below(4), to = chance_.below(3), from = chance_.below(3);
    const bool sizes = chance_.oneIn(2), keeps = chance_.oneIn(2);
    const char open = isBasic_ ? '(' : '[', close = isBasic_ ? ')' : ']';
    auto element = [&](size_t index) {
      return std::string("x") + open + std::to_string(index) + close;
    };
    const std::string next = isBasic_ ? "\n" : "; ";
    std::string text;
    if (sizes) text = std::string("redim ") + (keeps ? "preserve " : "") + element(size) + next;
    text += element(to + 1) + (isBasic_ ? " = " : " := ") + value.text + next + assigned + element(from + 1);
    return {isBasic_ ? text : "(" + text + ")", [=](S& state) {
              // A new size without "preserve" sets the elements to 0. It comes before the value is
              // computed, as in the text, since the value may itself change or read the array.
              if (sizes && !keeps) state.elements = {};
              state.elements[to] = value.run(state);
              return state.values[which] = state.elements[from];
            }};
  }

  P whileLoop(int depth) {
    // The test is drawn before the loop counts as open, so that only the body can hold an exit
    // meant for this loop.
    const P test = truth(depth - 1), body = within(whileLoops_, depth);
    return {isBasic_ ? "Do While " + test.text + "\n" + body.text + "\nLoop"
                     : "while " + test.text + " do " + body.text,
            [=](S& state) {
              try {
                for (; test.run(state); state.step()) body.run(state);
              } catch (const ExitWhile&) {
              }
              return 0;
            }};
  }

  P doLoop(int depth) {
    const P body = within(whileLoops_, depth), test = truth(0);
    return {isBasic_ ? "Do\n" + body.text + "\nLoop While " + test.text
                     : "do " + body.text + " while " + test.text,
            [=](S& state) {
              try {
                do {
                  // Counted before the body, so each round uses up a step even if an exit cuts it
                  // short.
                  state.step();
                  body.run(state);
                } while (test.run(state));
              } catch (const ExitWhile&) {
              }
              return 0;
            }};
  }

  // The end of the loop is computed once. The counter's own value counts, which the body may change.
  P forLoop(int depth, uint32_t counter, const std::string& assigned) {
    const int by = chance_.oneIn(3) ? -2 : 1;
    // Both bounds are a literal or a variable, so computing them changes nothing.
    const P from = number(0), to = number(0), body = within(forLoops_, depth);
    const std::string head = assigned + from.text + " to " + to.text + " step " + std::to_string(by);
    return {isBasic_ ? "For " + head + "\n" + body.text + "\nNext" : "for " + head + " do " + body.text,
            [=](S& state) {
              // The counter is set before the end is computed, so "i := 2 to i" ends at 2 and runs
              // once. The reference makes changes by the body count in the next test.
              double& now = state.values[counter] = from.run(state);
              const double end = to.run(state);
              try {
                // The counter keeps the value that failed the test: 1 to 3 leaves 4, and 5 to 2 by
                // -2 leaves 1. The test prints the variables, so this is compared too.
                for (; by > 0 ? now <= end : now >= end; now += by) {
                  state.step();
                  body.run(state);
                }
              } catch (const ExitFor&) {
              }
              return 0;
            }};
  }

  // Raises the count only while the body is drawn. It must go down again, or later statements
  // outside the loop could draw an exit.
  P within(int& loops, int depth) {
    ++loops;
    P body = block(depth - 1);
    --loops;
    return body;
  }

  Chance& chance_;
  const bool isBasic_;
  int whileLoops_ = 0, forLoops_ = 0;  // around the place
};

}  // namespace

TEST_CASE("A program does what it says, whatever stands within what") {
  forEachSeed(seedsUpTo(3000), [](uint32_t seed) {
    Chance chance(seed);
    const FLSyntax syntax = seed % 2 ? FLSyntax::Vantrel : FLSyntax::Basic;
    // The maker is gone after this line. The program can still run because its functions hold
    // copies of what they need and nothing of the maker.
    const P program = ProgramMaker(chance, syntax).block(4);
    ProgramState state;
    try {
      program.run(state);
    } catch (const TooLong&) {
      // Such a program has no expected result, so its formula isn't run at all.
      return;
    }
    // Three elements from the start, as in ProgramState, so that the array can be used before any
    // redim.
    std::string declared =
        syntax == FLSyntax::Basic ? "Dim x (3) As Number\n" : "local numberVar array x; redim x[3]; ";
    std::string result, expected;
    for (size_t i = 0; i < std::size(kVariables); ++i) {
      const std::string name = kVariables[i];
      declared +=
          syntax == FLSyntax::Basic ? "Dim " + name + " As Number\n" : "local numberVar " + name + "; ";
      result += (i ? " & \" \" & " : "") + ("ToText (" + name + ", 0, \"\")");
      // The cast also turns a negative zero, such as the product of 0 and -2, into a plain 0.
      expected += (i ? " " : "") + std::to_string(int64_t(state.values[i]));
    }
    const std::string text =
        declared + program.text + (syntax == FLSyntax::Basic ? "\nformula = " : "; ") + result;
    CAPTURE(text);
    TestHost host;
    TestFormula& formula = host.addFormula(text, syntax);
    CHECK(outcomeOf(formula) == expected);
    CHECK(outcomeOf(formula) == expected);  // It leaves nothing behind.
  });
}
