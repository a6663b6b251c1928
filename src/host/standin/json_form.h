// Checks whether a value in a model file has the form that its C++ type requires, and finds the
// place of a fault.
#pragma once

#include <array>
#include <cstdint>
#include <limits>
#include <map>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

namespace host {

struct WrongForm {
  std::string place;  // path of the faulty part within the value, such as "[2][0]"
  std::string expected;
};

// Describes the form that the type T requires. findFault returns no value when the JSON value can
// be read as a T, otherwise what is wrong.
template <class T>
struct JsonForm {
  static std::optional<WrongForm> findFault(const nlohmann::json& value) {
    // The library would read 1.5 and 4294967297 as the int 1.
    if constexpr (std::is_integral_v<T> && !std::is_same_v<T, bool>) {
      if (!value.is_number_integer()) return WrongForm{"", "a whole number"};
      const bool fits = value.is_number_unsigned() ? std::in_range<T>(value.get<uint64_t>())
                                                   : std::in_range<T>(value.get<int64_t>());
      if (fits) return std::nullopt;
      const std::string greatest = std::to_string(std::numeric_limits<T>::max());
      return WrongForm{"", "a whole number up to " + greatest};
    }
    try {
      value.get<T>();
      return std::nullopt;
    } catch (const nlohmann::json::exception&) {
      return WrongForm{"", std::is_same_v<T, bool>          ? "true or false"
                           : std::is_floating_point_v<T>    ? "a number"
                           : std::is_same_v<T, std::string> ? "a text"
                                                            : "something else"};
    }
  }
};

template <class T>
struct JsonForm<std::vector<T>> {
  static std::optional<WrongForm> findFault(const nlohmann::json& value) {
    if (!value.is_array()) return WrongForm{"", "a list"};
    for (size_t i = 0; i < value.size(); i++) {
      const auto fault = JsonForm<T>::findFault(value[i]);
      if (fault) return WrongForm{"[" + std::to_string(i) + "]" + fault->place, fault->expected};
    }
    return std::nullopt;
  }
};

template <class T, size_t count>
struct JsonForm<std::array<T, count>> {
  static std::optional<WrongForm> findFault(const nlohmann::json& value) {
    if (value.is_array() && value.size() == count) {
      return JsonForm<std::vector<T>>::findFault(value);
    }
    return WrongForm{"", "a list of " + std::to_string(count)};
  }
};

template <class T>
struct JsonForm<std::map<std::string, T>> {
  static std::optional<WrongForm> findFault(const nlohmann::json& value) {
    if (!value.is_object()) return WrongForm{"", "an object"};
    for (const auto& [key, member] : value.items()) {
      const auto fault = JsonForm<T>::findFault(member);
      if (fault) return WrongForm{"." + key + fault->place, fault->expected};
    }
    return std::nullopt;
  }
};

}  // namespace host
