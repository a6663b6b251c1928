// Reading unit expressions:
//
//   quotient = product {("*" | "/") product}
//   product  = power {power}                       side by side
//   power    = ("1" | name | "(" quotient ")") ["^" integer]
#include <algorithm>
#include <array>
#include <charconv>
#include <cstring>

#include "neutral/model/dimensions.h"
#include "neutral/model/units.h"

namespace {

// `scale` of what `expression` names, which is made of SI units and those further up.
struct KnownUnit {
  std::string_view name;
  double scale;
  std::string_view expression;
  double offset = 0;
};
// None may look like names of SI units that run together, such as "mA" or "msec".
constexpr KnownUnit kKnownUnits[] = {
    {"um", 1e-6, "m"},
    {"mm", 1e-3, "m"},
    {"cm", 1e-2, "m"},
    {"dm", 1e-1, "m"},
    {"km", 1e3, "m"},
    {"in", 0.0254, "m"},
    {"mil", 1e-3, "in"},
    {"ft", 12, "in"},
    {"yd", 3, "ft"},
    {"L", 1, "dm^3"},

    {"ms", 1e-3, "sec"},
    {"s", 1, "sec"},
    {"min", 60, "sec"},
    {"h", 60, "min"},
    {"hr", 60, "min"},
    {"Hz", 1, "1/sec"},

    {"mg", 1e-6, "kg"},
    {"g", 1e-3, "kg"},
    {"t", 1e3, "kg"},
    {"tonne", 1e3, "kg"},
    {"lb", 0.45359237, "kg"},
    {"lbm", 1, "lb"},
    {"oz", 1.0 / 16, "lb"},

    {"C", 1, "K", 273.15},
    {"F", 5.0 / 9, "K", 459.67 * 5 / 9},
    {"R", 5.0 / 9, "K"},

    {"deg", M_PI / 180, "rad"},
    {"rev", 360, "deg"},
    {"rpm", 1, "rev/min"},

    {"N", 1, "kg m/sec^2"},
    {"kN", 1e3, "N"},
    {"kgf", 9.80665, "N"},
    {"lbf", 9.80665, "lb m/sec^2"},
    {"slug", 1, "lbf sec^2/ft"},

    {"Pa", 1, "N/m^2"},
    {"kPa", 1e3, "Pa"},
    {"MPa", 1e6, "Pa"},
    {"GPa", 1e9, "Pa"},
    {"bar", 1e5, "Pa"},
    {"psi", 1, "lbf/in^2"},
    {"ksi", 1e3, "psi"},

    {"J", 1, "N m"},
    {"kJ", 1e3, "J"},
    {"W", 1, "J/sec"},
    {"kW", 1e3, "W"},
    {"hp", 550, "ft lbf/sec"},
    {"V", 1, "W/A"},
};

// What a part of the text stands for. Only a unit by itself has an offset.
struct Measure {
  std::array<int, std::size(kDimensions)> exponents = {};
  double scale = 1, offset = 0;
};

bool isLetter(unsigned char c) { return isalpha(c) || c == '_' || c >= 0x80; }

// Of names that makeSIUnitName wrote without anything between them; 0 for another text.
size_t lengthOfFirstSIName(std::string_view names) {
  size_t first = 0;
  for (const ndDimension* dimension : kOrderInSIName) {
    if (!names.starts_with(dimension->siName)) continue;
    const size_t length = strlen(dimension->siName);
    names.remove_prefix(length);
    if (first == 0) first = length;
  }
  return names.empty() ? first : 0;
}

class Parser {
 public:
  // `units` may be null, and must live longer.
  Parser(std::string_view text, ND_UnitSystemDefCustom_L03* units) : rest_(text), units_(units) {}

  // False for a text that isn't a unit.
  bool parse(Measure& result) {
    result = quotient();
    return !failed_ && !hasMore();
  }

 private:
  // What people write stays far below both limits.
  static constexpr int kDeepest = 100;
  static bool isExponent(int exponent) { return exponent > -100 && exponent < 100; }

  Measure quotient() {
    Measure result = product();
    while (!failed_) {
      if (take('*')) {
        result = multiplied(result, product());
      } else if (take('/')) {
        result = multiplied(result, raised(product(), -1));
      } else {
        break;
      }
    }
    return result;
  }

  Measure product() {
    Measure result = power();
    while (!failed_ && hasMore() && !strchr("*/)", rest_[0])) result = multiplied(result, power());
    return result;
  }

  Measure power() {
    const Measure base = factor();
    if (!take('^')) return base;
    hasMore();
    int exponent = 0;
    const auto [end, error] = std::from_chars(rest_.data(), rest_.data() + rest_.size(), exponent);
    if (error != std::errc() || !isExponent(exponent)) return fail();
    rest_.remove_prefix(end - rest_.data());
    return raised(base, exponent);
  }

  Measure factor() {
    if (take('(')) {
      if (++depth_ > kDeepest) return fail();
      const Measure inner = quotient();
      depth_--;
      return take(')') ? inner : fail();
    }
    if (take('1')) return hasMore() && strchr("0123456789", rest_[0]) ? fail() : Measure();
    return name();
  }

  Measure name() {
    if (const ndDimension* dimension = takeSystemUnit()) {
      const auto unit = (units_->*dimension->unit)();
      return measure(*dimension, ndFactorOf(*unit), ndOffsetOf(*unit));
    }
    const std::string_view word(rest_.begin(),
                                std::find_if_not(rest_.begin(), rest_.end(), isLetter));
    for (const KnownUnit& unit : kKnownUnits) {
      if (unit.name != word) continue;
      rest_.remove_prefix(word.size());
      Measure result;
      Parser(unit.expression, nullptr).parse(result);
      result.scale *= unit.scale;
      result.offset = unit.offset;
      return result;
    }
    const std::string_view first = word.substr(0, lengthOfFirstSIName(word));
    for (const ndDimension* dimension : kDimensions) {
      if (first != dimension->siName) continue;
      rest_.remove_prefix(first.size());
      return measure(*dimension, 1, 0);
    }
    return fail();
  }

  // The longest name of the system's units that the text goes on with; it may hold any character.
  const ndDimension* takeSystemUnit() {
    if (!units_) return nullptr;
    const ndDimension* found = nullptr;
    size_t longest = 0;
    for (const ndDimension* dimension : kDimensions) {
      const auto unit = (units_->*dimension->unit)();
      const xstring text = xisobject(unit.get()) ? unit->getName() : xstring();
      const std::string_view name = text.c_str();
      const bool isWhole = rest_.size() <= name.size() || !isLetter(rest_[name.size()]);
      if (name.size() <= longest || !rest_.starts_with(name) || !isWhole) continue;
      found = dimension;
      longest = name.size();
    }
    rest_.remove_prefix(longest);
    return found;
  }

  static Measure measure(const ndDimension& dimension, double scale, double offset) {
    Measure result = {.scale = scale, .offset = offset};
    result.exponents[std::find(std::begin(kDimensions), std::end(kDimensions), &dimension) -
                     std::begin(kDimensions)] = 1;
    return result;
  }
  Measure multiplied(const Measure& a, const Measure& b) {
    Measure result = {.scale = a.scale * b.scale};
    for (size_t i = 0; i < result.exponents.size(); i++) {
      result.exponents[i] = a.exponents[i] + b.exponents[i];
    }
    return checked(result);
  }
  Measure raised(const Measure& base, int exponent) {
    if (exponent == 1) return base;
    Measure result = {.scale = std::pow(base.scale, exponent)};
    for (size_t i = 0; i < result.exponents.size(); i++) {
      result.exponents[i] = base.exponents[i] * exponent;
    }
    return checked(result);
  }
  Measure checked(const Measure& measure) {
    const bool isUnit = std::isnormal(measure.scale) &&
                        std::all_of(measure.exponents.begin(), measure.exponents.end(), isExponent);
    return isUnit ? measure : fail();
  }

  bool hasMore() {  // behind blanks
    rest_.remove_prefix(std::min(rest_.find_first_not_of(' '), rest_.size()));
    return !rest_.empty();
  }
  bool take(char character) {
    if (!hasMore() || rest_[0] != character) return false;
    rest_.remove_prefix(1);
    return true;
  }
  Measure fail() {
    failed_ = true;
    return {};
  }

  std::string_view rest_;
  ND_UnitSystemDefCustom_L03* units_;
  int depth_ = 0;
  bool failed_ = false;
};

}  // namespace

xrchandle<ND_UnitDef_K01> parseUnitExpression(const xstring& text,
                                              const xrchandle<ND_UnitSystemDef_L03>& system) {
  Measure measure;
  const auto units = getUnitSystemDefinition(system);
  if (!Parser(text.c_str(), units).parse(measure)) return nullptr;
  const auto quantity = xnew<ND_QuantType_K01_i>(0, 0, 0, 0, 0, 0, 0, 1, "");
  const int* next = measure.exponents.data();
  for (const ndDimension* dimension : kDimensions) {
    (quantity.get()->*dimension->setExponent)(*next++);
  }
  return xnew<ND_UnitDef_K01_i>(quantity, kOwnSystem, measure.scale, measure.offset, text, text);
}
