// Variables in lines of text: with "user" defined, "a ${user} b" holds its value. For one thread at a time.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

enum trlStatus : int32_t {
  TRL_DEFINED = 0,
  TRL_EMPTY = 11,
  TRL_BAD_INPUT = 92,
  TRL_REPLACED = 125,
};

// Names have at most 30 characters, values 250, also when "$NAME" in them has become what the environment says.
trlStatus trl_define_variable(const char16_t* name, const char16_t* value);
trlStatus trl_define_variable_line(
    const char16_t* text);  // "name value"; TRL_DEFINED also for a replaced one

const char16_t* trl_variable_lookup(std::u16string_view name);  // null: none
std::vector<std::u16string> trl_list_variables();               // "name value", sorted

// References to other names stay. A line that would be too long is reported by its number, and stays, too.
void trl_substitute_variables(char16_t (&line)[260], int32_t number);

// "$NAME/x" becomes "/home/x". Variables that aren't set are empty, and a '$' never stays.
std::u16string expand_env_refs(std::u16string_view text);
// False, with the text as it was, without room for the result or for a '$' without a name.
bool expand_env_refs_in_place(char16_t* text, int32_t room);
