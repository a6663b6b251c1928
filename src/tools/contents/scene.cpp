// Reads structure files for other viewers. The layouts are described in their writers: writers/vdi
// and writers/ed.
#include "tools/contents/scene.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <stdexcept>
#include <utility>

namespace {

using Components = std::vector<Component>;

// Removes the first line from `text`, and returns it without its leading blanks.
std::string_view takeLine(std::string_view* text) {
  // Without a line break left, find gives npos, so the rest of the text is the last line.
  const size_t end = std::min(text->find('\n'), text->size());
  std::string_view line = text->substr(0, end);
  text->remove_prefix(std::min(end + 1, text->size()));
  // A line of blanks only becomes empty here.
  line.remove_prefix(std::min(line.find_first_not_of(' '), line.size()));
  return line;
}

// Returns the text in quotation marks that follows `start` in the line, or "" if there is none.
// Replaces the escape sequences \" and \\ and character codes such as \0x4e by their characters.
std::string quoted(std::string_view line, std::string_view start) {
  // The quotation mark must follow `start` directly, and the first match in the line counts.
  const size_t at = line.find(std::string(start) + '"');
  if (at == std::string_view::npos) return "";
  line.remove_prefix(at + start.size() + 1);
  std::string text;
  for (size_t i = 0; i < line.size() && line[i] != '"'; i++) {
    if (line[i] != '\\') {
      text += line[i];
    } else if (line.substr(i).starts_with("\\0x") && i + 4 < line.size()) {
      // In \0x4e the digits are 3 and 4 places after the backslash and give "N". Adding 4 puts i
      // on the last digit, and the loop steps past it.
      text += static_cast<char>(strtol(std::string(line.substr(i + 3, 2)).c_str(), nullptr, 16));
      i += 4;
    } else if (++i < line.size()) {
      // The condition has already moved i to the escaped character, so \" adds a quotation mark
      // instead of ending the text.
      text += line[i];
    }
  }
  return text;
}

// Returns how many blocks the line opens with '{', minus the number of blocks that it closes with
// '}'. Braces within quotation marks don't count.
int depthChange(std::string_view line) {
  int change = 0;
  bool isText = false;
  for (size_t i = 0; i < line.size(); i++) {
    if (line[i] == '"') isText = !isText;
    // Skips the escaped character, so that \" doesn't end the text.
    if (isText && line[i] == '\\') i++;
    if (!isText && line[i] == '{') change++;
    if (!isText && line[i] == '}') change--;
  }
  return change;
}

}  // namespace

// Keeps the components whose blocks are still open on a stack and appends each one when its block
// closes. That is why children get smaller indices than their parents.
Components readScene(std::string_view file) {
  struct Open {
    Component component;
    int depth;  // nesting depth outside the component
  };
  Components components;
  std::map<std::string, uint32_t> definitions;  // by their paths
  std::vector<Open> open;
  std::string library;  // the one that is being read, or ""
  int depth = 0;
  while (!file.empty()) {
    const std::string_view line = takeLine(&file);
    // Only lines outside all blocks change this, so it holds for the whole library block.
    if (depth == 0) library = line.starts_with("DefineLibrary (") ? quoted(line, "Name=") : "";
    if (line.starts_with("Assembly (") || line.starts_with("KeyFrames (")) {
      Component component;
      component.name = quoted(line, "Name=");
      // Only components directly inside the library block are definitions; deeper ones get no
      // path.
      if (depth == 1 && !library.empty()) component.path = library + "/" + component.name;
      const std::string path = quoted(line, "Template=");
      const auto definition = definitions.find(path);
      if (definition != definitions.end()) {
        // The definition becomes a child instead of being copied. It is found only if its block
        // has closed before this line.
        component.children.push_back(definition->second);
      } else {
        component.linkedPath = path;
      }
      // The depth is taken before this line's braces are counted. The same line must open the
      // block, or the loop below closes the component at once.
      open.push_back({std::move(component), depth});
    } else if (line.starts_with("UseLibrary (") && line.find("; Type=") == std::string_view::npos) {
      components.emplace_back().link = quoted(line, "File=") + ".vdi";
    } else if (line.starts_with("Geometry {") && !open.empty()) {
      open.back().component.shape = quoted(line, "{");
    }
    depth += depthChange(line);
    while (!open.empty() && depth <= open.back().depth) {
      const auto index = static_cast<uint32_t>(components.size());
      const std::string& path = open.back().component.path;
      // Must happen before the component is moved away. Empty paths stay out of the map, so a line
      // without a template finds no definition.
      if (!path.empty()) definitions[path] = index;
      components.push_back(std::move(open.back().component));
      open.pop_back();
      if (!open.empty()) open.back().component.children.push_back(index);
    }
  }
  if (depth != 0) throw std::runtime_error("ends too early");
  return components;
}

Components readRecords(std::string_view file) {
  Components components;  // parents first, as in the file
  std::vector<std::vector<size_t>> children;
  std::map<int, size_t> byNumber;
  std::string property;
  while (!file.empty()) {
    const std::string_view line = takeLine(&file);
    size_t start = 0;  // start of the fifth field
    // Steps over five blanks: in "I 2 1 0 0 frame" start becomes 10, and the text is "frame", with
    // any further blanks kept. A shorter line gives an empty text.
    for (int i = 0; i < 5 && start < line.size(); i++) {
      start = std::min(line.find(' ', start), line.size() - 1) + 1;
    }
    const std::string text(line.substr(start));
    int number, parent;
    if (line.starts_with("C ") &&
        sscanf(std::string(line).c_str(), "C %d %d", &number, &parent) == 2) {
      const auto owner = byNumber.find(parent);
      // The size is the index that the new component is about to get. A parent number that isn't
      // known, such as 0, leaves it without an owner.
      if (owner != byNumber.end()) children[owner->second].push_back(components.size());
      byNumber[number] = components.size();
      components.emplace_back();
      children.emplace_back();
    }
    // Stays valid for all values that follow, until the next name.
    if (line.starts_with("N ")) property = text;
    if (components.empty()) continue;
    Component& component = components.back();
    if (line.starts_with("I ")) component.name = text;
    if (line.starts_with("L ")) component.link = text;
    if (!line.starts_with("V ")) continue;
    std::array<float, 6> box;
    if (property == "ksSourceFileName") {
      component.name = text;
    } else if (property == "shapesource") {
      component.shape = text;
    } else if (property == "Drawing") {
      component.drawings.push_back(text);
    } else if (property == "bbox" && sscanf(text.c_str(), "%f %f %f %f %f %f M", &box[0], &box[1],
                                            &box[2], &box[3], &box[4], &box[5]) == 6) {
      component.box = box;
    }
  }
  // Converts the indices for the reversal below: of 3 components, child 2 becomes 3 - 1 - 2 = 0.
  // The children keep their order.
  for (size_t i = 0; i < components.size(); i++) {
    for (const size_t child : children[i]) {
      components[i].children.push_back(static_cast<uint32_t>(components.size() - 1 - child));
    }
  }
  std::reverse(components.begin(), components.end());
  return components;
}

// The places must have been counted before. Everything else comes from the first occurrence,
// including child indices, which still refer to the list passed in, not to the result.
Components joinOccurrences(const Components& components) {
  Components joined;
  std::map<std::pair<std::string, std::string>, size_t> known;
  for (const Component& component : components) {
    const bool isShown = !component.shape.empty() || !component.drawings.empty();
    if (!isShown || component.places == 0) continue;
    const auto [entry, isNew] = known.try_emplace({component.name, component.shape}, joined.size());
    if (isNew) {
      joined.push_back(component);
    } else {
      joined[entry->second].places += component.places;
    }
  }
  return joined;
}
