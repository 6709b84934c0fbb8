#include "examples/plugin_host/expression_server.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <map>
#include <numbers>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace plugin_host {
namespace {

using namespace plugin_protocol;

// ---- Expressions ----

using Function = double (*)(double);
struct NamedFunction {
  std::string_view name;
  Function function;
};
constexpr NamedFunction kFunctions[] = {
    {"sin", std::sin},   {"cos", std::cos},   {"tan", std::tan}, {"asin", std::asin}, {"acos", std::acos},
    {"atan", std::atan}, {"sqrt", std::sqrt}, {"abs", std::abs}, {"exp", std::exp},   {"log", std::log},
};

// One of the things that an expression does, on a stack of numbers.
struct Step {
  char kind;  // '0' a number, 'a' a variable, 'f' a function, else an operator; '~' negates
  double number = 0;
  std::string name = {};  // of the variable
  Function function = nullptr;
};

struct Statement {
  std::string target;
  std::vector<Step> steps;
};

// Powers bind closest, from the right; then signs, then products.
class Parser {
 public:
  explicit Parser(std::string_view text) : rest(text) {}

  Statement Parse() {
    Statement statement;
    statement.target = TakeName();
    if (statement.target.empty() || !Take('=')) throw std::invalid_argument("no assignment");
    ParseSum();
    SkipBlanks();
    if (!rest.empty()) throw std::invalid_argument("something is left");
    statement.steps = std::move(steps);
    return statement;
  }

 private:
  void SkipBlanks() { rest.remove_prefix(std::min(rest.find_first_not_of(" \t"), rest.size())); }
  bool Take(char sign) {
    SkipBlanks();
    if (!rest.starts_with(sign)) return false;
    rest.remove_prefix(1);
    return true;
  }
  std::string_view TakeName() {
    SkipBlanks();
    const auto isPart = [](char c) { return std::isalnum(uint8_t(c)) || c == '_'; };
    const auto end = std::ranges::find_if_not(rest, isPart);
    const std::string_view name = rest.substr(0, size_t(end - rest.begin()));
    if (name.empty() || std::isdigit(uint8_t(name[0]))) return {};
    rest.remove_prefix(name.size());
    return name;
  }

  void ParseSum() {
    ParseProduct();
    for (;;) {
      const char sign = Take('+') ? '+' : Take('-') ? '-' : 0;
      if (!sign) return;
      ParseProduct();
      steps.push_back({sign});
    }
  }
  void ParseProduct() {
    ParseSigned();
    for (;;) {
      const char sign = Take('*') ? '*' : Take('/') ? '/' : 0;
      if (!sign) return;
      ParseSigned();
      steps.push_back({sign});
    }
  }
  void ParseSigned() {
    if (Take('+')) return ParseSigned();
    if (Take('-')) {
      ParseSigned();
      return steps.push_back({'~'});
    }
    ParseValue();
    if (!Take('^')) return;
    ParseSigned();
    steps.push_back({'^'});
  }
  void ParseValue() {
    if (Take('(')) {
      ParseSum();
      if (!Take(')')) throw std::invalid_argument("an open bracket");
      return;
    }
    const std::string_view name = TakeName();
    if (name.empty()) return ParseNumber();
    const auto* const function = std::ranges::find(kFunctions, name, &NamedFunction::name);
    if (function != std::end(kFunctions) && Take('(')) {
      ParseSum();
      if (!Take(')')) throw std::invalid_argument("an open bracket");
      steps.push_back({.kind = 'f', .function = function->function});
    } else if (name == "pi") {
      steps.push_back({'0', std::numbers::pi});
    } else {
      steps.push_back({.kind = 'a', .name = std::string(name)});
    }
  }
  void ParseNumber() {
    double number = 0;
    const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), number);
    if (error != std::errc()) throw std::invalid_argument("no number");
    rest.remove_prefix(size_t(end - rest.data()));
    steps.push_back({'0', number});
  }

  std::string_view rest;
  std::vector<Step> steps;
};

// ---- What the server holds ----

struct Variable {
  uint32_t context;
  std::string name;
  double value;
};

struct Server {
  uint32_t lastHandle = 0;
  std::map<uint32_t, Statement> statements;
  std::map<uint32_t, std::vector<uint32_t>> contexts;  // with their variables
  std::map<uint32_t, Variable> variables;
} server;

bool AreAlike(std::string_view a, std::string_view b) {
  return std::ranges::equal(
      a, b, [](char x, char y) { return std::tolower(uint8_t(x)) == std::tolower(uint8_t(y)); });
}

// By the exact name, else by one that differs in capitals. Null for none.
Variable* FindVariable(uint32_t context, std::string_view name) {
  Variable* alike = nullptr;
  for (const uint32_t handle : server.contexts[context]) {
    Variable& variable = server.variables.at(handle);
    if (variable.name == name) return &variable;
    if (AreAlike(variable.name, name)) alike = &variable;
  }
  return alike;
}

double Calculate(char sign, double a, double b) {
  switch (sign) {
    case '+':
      return a + b;
    case '-':
      return a - b;
    case '*':
      return a * b;
    case '/':
      return a / b;  // infinite for 0
    default:
      return std::pow(a, b);
  }
}

// ---- Its functions ----

constexpr int32_t kUnknownName = 2;  // an error number

int32_t Execute(ExprServerConnection*, uint32_t context, uint32_t handle) {
  const Statement& statement = server.statements.at(handle);
  std::vector<double> stack;
  const auto pop = [&] {
    const double top = stack.back();
    stack.pop_back();
    return top;
  };
  for (const Step& step : statement.steps) {
    if (step.kind == '0') {
      stack.push_back(step.number);
    } else if (step.kind == 'a') {
      const Variable* const variable = FindVariable(context, step.name);
      if (!variable) return kUnknownName;
      stack.push_back(variable->value);
    } else if (step.kind == 'f') {
      stack.back() = step.function(stack.back());
    } else if (step.kind == '~') {
      stack.back() = -stack.back();
    } else {
      const double second = pop();
      stack.back() = Calculate(step.kind, stack.back(), second);
    }
  }
  Variable* const target = FindVariable(context, statement.target);
  if (!target) return kUnknownName;
  target->value = pop();
  return 0;
}

uint32_t Compile(ExprServerConnection*, const char* text) try {
  Statement statement = Parser(text).Parse();
  server.statements[++server.lastHandle] = std::move(statement);
  return server.lastHandle;
} catch (const std::invalid_argument&) {
  return 0;
}

uint32_t CreateContext(ExprServerConnection*) {
  server.contexts[++server.lastHandle];
  return server.lastHandle;
}

void ReleaseContext(ExprServerConnection*, uint32_t context) {
  for (const uint32_t handle : server.contexts[context]) server.variables.erase(handle);
  server.contexts.erase(context);
}

uint32_t DeclareVariable(ExprServerConnection*, uint32_t context, const char* name, uint32_t,
                         const double* value) {
  server.variables[++server.lastHandle] = {context, name, *value};
  server.contexts[context].push_back(server.lastHandle);
  return server.lastHandle;
}

void ReleaseVariable(ExprServerConnection*, uint32_t handle) {
  std::erase(server.contexts[server.variables.at(handle).context], handle);
  server.variables.erase(handle);
}

constexpr ExpressionServer kFunctionsOfServer = {
    .open = [](ExprServerConnection* connection) { connection->state = kConnectionIsOpen; },
    .close = [](ExprServerConnection*) {},
    .compile = Compile,
    .releaseStatement = [](ExprServerConnection*, uint32_t handle) { server.statements.erase(handle); },
    .createContext = CreateContext,
    .releaseContext = ReleaseContext,
    .declareVariable = DeclareVariable,
    .releaseVariable = ReleaseVariable,
    .readVariable = [](ExprServerConnection*, uint32_t handle, uint32_t*,
                       double* value) { *value = server.variables.at(handle).value; },
    .execute = Execute,
};

}  // namespace

ServiceRecord& ExpressionServerRecord() {
  static ServiceRecord record{.owner = kExpressionServerOwner,
                              .role = kExpressionServerRole,
                              .interface = kExpressionInterface,
                              .entry = [](int32_t function, uint32_t*) {
                                return reinterpret_cast<void* const*>(&kFunctionsOfServer)[function];
                              }};
  record.next = nullptr;
  return record;
}

}  // namespace plugin_host
