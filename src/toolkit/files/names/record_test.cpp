/*
 * Checks the file record pfa, whose parts lie one after another in a single text buffer, from
 * writing and comparing parts up to streams and attached data. Small helpers come first: partOf
 * and expectParts compare a record with a model made of plain strings, and Note with noteType
 * counts attached objects. The tests build their own records but share state of the process, such
 * as Note::live. The test that switches on the allocation list therefore runs in a child process.
 */
#include <gtest/gtest.h>

#include <array>
#include <random>
#include <string>
#include <thread>
#include <vector>

#include "platform/plat/test_folder.h"
#include "toolkit/containers/attached_data.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/current_dir.h"
#include "toolkit/files/names/record_list.h"
#include "toolkit/files/names/record_text.h"
#include "toolkit/files/stream.h"
#include "toolkit/files/test_location.h"
#include "toolkit/files/test_reports.h"
#include "toolkit/memory/array.h"
#include "toolkit/test_child.h"

namespace {

std::u16string partOf(const pfa& file, int32_t part) {
  pfaText text;
  EXPECT_EQ(pfa_get_part(&file, part, text, kPfaRoom), 0);
  return text;
}

// Compares a record with the model `parts`. Each part has to begin where the one before it ended:
// "ab", "" and "c" give the ranges 0-2, 2-2 and 2-3. A failing ASSERT leaves just this function,
// so the caller has to look at HasFatalFailure() to stop.
void expectParts(const pfa& file, const std::array<std::u16string, PFA_PARTS>& parts) {
  std::u16string whole;
  for (int32_t i = 0; i < PFA_PARTS; i++) {
    ASSERT_EQ(file.parts[i].start, static_cast<int16_t>(whole.size()));
    whole += parts[i];
    ASSERT_EQ(file.parts[i].end, static_cast<int16_t>(whole.size()));
    ASSERT_EQ(partOf(file, i), parts[i]);
  }
  ASSERT_EQ(std::u16string(file.text), whole);
}

TEST(FileRecord, PartsStayApartWhateverIsWritten) {
  std::mt19937 random(28101);
  const auto upTo = [&](int32_t most) {
    return std::uniform_int_distribution<int32_t>(0, most)(random);
  };
  pfa file, other;
  std::array<std::u16string, PFA_PARTS> parts, otherParts;
  int32_t refused = 0;
  for (int32_t round = 0; round < 20000; round++) {
    const int32_t part = upTo(PFA_PARTS - 1);
    // About one text in six may have up to 260 characters, the others at most 12. The long ones
    // push the record over its limit, the short ones let it fill up slowly.
    const std::u16string text(upTo(5) == 0 ? upTo(260) : upTo(12), u'a' + upTo(25));
    // `wanted` is what the parts become if the call succeeds. `parts` stays as it was until the
    // status is known, because a refused call has to leave the record unchanged.
    std::array<std::u16string, PFA_PARTS> wanted = parts;
    int32_t status = 0;
    switch (upTo(5)) {
      case 0:
        wanted[part] += text;
        status = pfa_part_append_text(&file, part, text.c_str());
        break;
      case 1:
        wanted[part] = otherParts[part];
        status = pfa_copy_part(&other, &file, part);
        break;
      case 2:
        std::copy_n(otherParts.begin(), 3, wanted.begin());
        status = pfa_copy_loc_parts(&other, &file);
        break;
      case 3:  // a piece of the record's own text
        wanted[part] = parts[0] + parts[1];
        // The source lies inside the buffer that is being rewritten. With "ab" and "c" as the
        // first two parts, parts[1].end is 3 and the part becomes "abc".
        status = pfa_put_part_len(&file, part, file.text, file.parts[1].end, true);
        break;
      case 4:
        // Records and models are exchanged together. `other` gets its content only by this step,
        // and the status stays 0 because the swapped texts already fitted.
        std::swap(file, other);
        std::swap(parts, otherParts);
        wanted = parts;
        break;
      default:
        wanted[part] = text;
        status = pfa_put_part(&file, part, text.c_str());
    }
    size_t length = 0;
    for (const std::u16string& one : wanted) length += one.size();
    // The terminating zero needs a place too: 259 characters in all parts together are accepted,
    // 260 are refused.
    ASSERT_EQ(status == 0, length < 260) << round;
    if (status == 0) parts = wanted;
    refused += status != 0;
    expectParts(file, parts);
    if (HasFatalFailure()) return;
  }
  EXPECT_GT(refused, 100);
}

TEST(FileRecord, AChangedNameIsNoLongerOneFromAListing) {
  pfa file;
  ASSERT_EQ(pfa_put_part(&file, PFA_PART_NAME, u"bolt"), 0);
  const uint32_t listed = PFA_LISTED | PFA_FLAG_100000 | PFA_HIDDEN;
  file.flags = listed;
  // Writing an empty extension over an empty one changes nothing, so the flags stay. Writing the
  // name counts as a change even if the text is the same, and clears PFA_LISTED and
  // PFA_FLAG_100000.
  EXPECT_EQ(pfa_put_part(&file, PFA_PART_EXT, u""), 0);
  EXPECT_EQ(file.flags, listed);
  EXPECT_EQ(pfa_put_part(&file, PFA_PART_NAME, u"bolt"), 0);
  EXPECT_EQ(file.flags, PFA_HIDDEN);
}

TEST(FileRecord, PartsAreComparedAndSearched) {
  pfa a, b;
  ASSERT_EQ(pfa_put_part(&a, PFA_PART_LOC3, u"/a/b/"), 0);
  ASSERT_EQ(pfa_put_part(&a, PFA_PART_NAME, u"Abc"), 0);
  ASSERT_EQ(pfa_put_part(&b, PFA_PART_LOC3, u"/a/b/aba/"), 0);
  ASSERT_EQ(pfa_put_part(&b, PFA_PART_NAME, u"aBC"), 0);
  EXPECT_EQ(pfa_part_compare_nocase(&a, &b, PFA_PART_NAME), 0);
  EXPECT_GT(pfa_part_compare(&a, &b, PFA_PART_NAME), 0);
  EXPECT_TRUE(pfa_same_name_ext(&a, &b));
  EXPECT_EQ(pfa_part_compare_text(&a, PFA_PART_NAME, u"Ab", -1), 1);
  EXPECT_EQ(pfa_part_compare_text_nocase(&a, PFA_PART_NAME, u"ABx", 2), 1);
  EXPECT_TRUE(pfa_part_is_prefix(&a, &b, PFA_PART_LOC3));
  EXPECT_FALSE(pfa_part_is_prefix(&b, &a, PFA_PART_LOC3));
  EXPECT_TRUE(pfa_part_contains(&b, u"aba/", PFA_PART_LOC3));
  // The last character belongs to the next part.
  EXPECT_FALSE(pfa_part_contains(&b, u"aba/a", PFA_PART_LOC3));
  char16_t unit = 0;
  EXPECT_EQ(pfa_part_last_char(&a, PFA_PART_NAME, &unit), 0);
  EXPECT_EQ(unit, u'c');
  EXPECT_EQ(pfa_part_first_char(&a, PFA_PART_EXT, nullptr), PFA_E_NOT_FOUND);

  pfaText name;
  // A separator at the end doesn't count, so "/a/bc/" and "/a/bc" both give "bc"; a lone "/"
  // leaves nothing.
  const struct {
    const char16_t *path, *last;
  } cases[] = {{u"/a/bc/", u"bc"}, {u"/a/bc", u"bc"}, {u"bc/", u"bc"}, {u"/", u""}, {u"", u""}};
  for (const auto& c : cases) {
    ASSERT_EQ(pfa_put_part(&a, PFA_PART_LOC3, c.path), 0);
    EXPECT_EQ(pfa_get_part_last_component(&a, PFA_PART_LOC3, u'/', name), 0);
    EXPECT_EQ(std::u16string(name), c.last);
  }
}

TEST(FileRecord, SplicingRefusesWhatDoesntFit) {
  char16_t text[8] = u"abcd";
  int32_t length = 4;
  EXPECT_TRUE(wstr_splice(u"xyz", 1, -1, -1, text, 1, 2, &length, 8));
  EXPECT_EQ(std::u16string(text), u"ayzd");
  EXPECT_TRUE(wstr_splice(text, 0, 3, -1, text, 3, 0, &length, 8));
  EXPECT_EQ(std::u16string(text), u"ayzayzd");
  // The text has 7 characters in a room of 8, so not even one more fits. The next two calls fail
  // because of a position: 2 lies behind the end of the one-character source, 8 behind the
  // target's 7.
  EXPECT_FALSE(wstr_splice(u"x", 0, -1, -1, text, 0, 0, &length, 8));
  EXPECT_FALSE(wstr_splice(u"x", 0, 2, -1, text, 0, 2, &length, 8));
  EXPECT_FALSE(wstr_splice(u"x", 0, -1, -1, text, 8, 0, &length, 9));
  EXPECT_EQ(std::u16string(text), u"ayzayzd");
  EXPECT_EQ(length, 7);
}

// ---- Data attached to a record

struct Note {
  std::string text;
  // Counts the notes that exist; it has to be back at 0 once the records are freed.
  static inline int live = 0;
  static inline void* lastOwner = nullptr;
  explicit Note(std::string t) : text(std::move(t)) { live++; }
  ~Note() { live--; }
};

// Registers the type at the first call and returns the same number from then on. The copy function
// adds " again", which lets a test tell a real copy from a shared pointer.
int32_t noteType() {
  static const int32_t type = [] {
    int32_t number = -1;
    cbdata_register_type([](void* data) { delete static_cast<Note*>(data); },
                         [](void* data, void** copy) {
                           *copy = new Note(static_cast<Note*>(data)->text + " again");
                         },
                         [](void*, void**, void* owner) { Note::lastOwner = owner; }, &number);
    return number;
  }();
  return type;
}

TEST(FileRecord, ACopyHasItsOwnNotes) {
  TestLocation location;
  pfa* file = nullptr;
  ASSERT_EQ(pfa_alloc_zem_file(&file), 0);
  file->location = TestLocation::kType;
  file->flags = PFA_LENDS | PFA_HIDDEN;
  EXPECT_EQ(pfa_attached_slot(file, noteType(), false), nullptr);
  *pfa_attached_slot(file, noteType(), true) = new Note("note");
  pfa* copy = pfa_duplicate(file);
  ASSERT_TRUE(copy);
  EXPECT_EQ(copy->flags, PFA_HIDDEN);
  EXPECT_EQ(copy->location, TestLocation::kType);
  EXPECT_EQ(static_cast<Note*>(*pfa_attached_slot(copy, noteType(), false))->text, "note again");
  EXPECT_EQ(Note::lastOwner, copy);
  EXPECT_EQ(Note::live, 2);

  // With false as the last argument, the note survives the change of the name. pfa_put_part drops
  // it, so 2 notes become 1.
  ASSERT_EQ(pfa_put_part_len(copy, PFA_PART_NAME, u"a", 1, false), 0);
  EXPECT_EQ(Note::live, 2);
  ASSERT_EQ(pfa_put_part(copy, PFA_PART_NAME, u"b"), 0);
  EXPECT_EQ(Note::live, 1);
  EXPECT_EQ(pfa_free_zem_file(&file), 0);
  EXPECT_EQ(pfa_free_zem_file(&copy), 0);
  EXPECT_EQ(Note::live, 0);
  EXPECT_EQ(file, nullptr);
}

// ---- Life

TEST(FileRecord, AReleasedRecordIsNoneUntilItIsRecycled) {
  pfa* file = nullptr;
  EXPECT_EQ(pfa_recycle_zem_file(&file), 0);
  ASSERT_TRUE(file);
  file->flags = PFA_KEEPS_CASE | PFA_HIDDEN;
  EXPECT_EQ(pfa_release(file), 0);
  EXPECT_FALSE(pfa_is_valid(file));
  // PFA_KEEPS_CASE outlives the release, PFA_HIDDEN doesn't. Recycling then sets all flags to 0.
  EXPECT_EQ(file->flags, PFA_KEEPS_CASE);
  EXPECT_EQ(pfa_release(file), PFA_E_NOT_VALID);
  EXPECT_EQ(pfa_duplicate(file), nullptr);
  EXPECT_EQ(pfa_free_zem_file(&file), PFA_E_NOT_VALID);
  EXPECT_EQ(pfa_dispose(&file), PFA_E_NOT_VALID);
  EXPECT_EQ(pfa_recycle_zem_file(&file), 0);
  EXPECT_TRUE(pfa_is_valid(file));
  EXPECT_EQ(file->flags, 0u);
  EXPECT_EQ(pfa_free_zem_file(&file), 0);
  // `file` is null after the successful free. pfa_free_zem_file reports that as an error,
  // pfa_dispose accepts it.
  EXPECT_EQ(pfa_free_zem_file(&file), PFA_E_NOT_VALID);
  EXPECT_EQ(pfa_dispose(&file), 0);
}

TEST(FileRecord, WhatIsInUseIsntFreed) {
  const TestFolder folder;
  const std::string name = "C:" + folder.path + "a.txt";
  pfa* file = pfa_alloc_os_path(std::u16string(name.begin(), name.end()).c_str());
  ASSERT_TRUE(file);
  ASSERT_EQ(pfa_fopen_a(file, PFA_AS_NAMED, "wb"), 0);
  EXPECT_EQ(reportsOf([&] { EXPECT_EQ(pfa_free_zem_file(&file), PFA_E_NOT_ALLOWED); }),
            "pfa_free_zem_file:  Attempting to free open file\n");
  EXPECT_EQ(pfa_recycle_zem_file(&file), PFA_E_NOT_ALLOWED);
  pfa other;
  // The source comes first: `other` can't be copied onto the open record. The opposite direction
  // works, but the copy gets no stream.
  EXPECT_EQ(pfa_copy_record(&other, file), PFA_E_NOT_ALLOWED);
  ASSERT_TRUE(pfa_is_open(file));
  ASSERT_EQ(pfa_copy_record(file, &other), 0);
  EXPECT_FALSE(pfa_is_open(&other));
  EXPECT_EQ(other.stream, nullptr);
  // Unlike pfa_free_zem_file, pfa_dispose takes a record that is still open.
  EXPECT_EQ(pfa_dispose(&file), 0);
  EXPECT_EQ(file, nullptr);

  ASSERT_TRUE(pfa_get_cur_dir());
  pfa* current = pfa_cur_dir_raw();
  EXPECT_EQ(pfa_free_zem_file(&current), PFA_E_INVALID_INPUT);
  EXPECT_TRUE(pfa_is_valid(current));
}

TEST(FileRecord, AnAutomaticChoiceFollowsTheName) {
  // A number at the end of the name, even -1, means the file as named. Without one, the mode
  // decides: "wb" gives PFA_NEXT, "r+" gives PFA_NEWEST.
  const struct {
    const char *name, *mode;
    int32_t choice;
  } cases[] = {{"bolt.prt.3", "w", PFA_AS_NAMED},
               {"bolt.prt.-1", "r", PFA_AS_NAMED},
               {"bolt.prt", "wb", PFA_NEXT},
               {"bolt.prt", "r+", PFA_NEWEST}};
  for (const auto& c : cases) {
    int32_t choice = PFA_AUTOMATIC;
    const pfaOwner file(pfa_alloc_open_mode(c.name, c.mode, &choice));
    EXPECT_EQ(choice, c.choice) << c.name << ' ' << c.mode;
  }
  int32_t choice = PFA_NEWEST;
  const pfaOwner file(pfa_alloc_open_mode("bolt.prt.3", "r", &choice));
  EXPECT_EQ(choice, PFA_NEWEST);

  const TestFolder folder;
  folder.write("bolt.prt.1", "one");
  folder.write("bolt.prt.2", "second");
  const std::string name = "C:" + folder.path + "bolt.prt";
  // The size tells which file was opened: 3 bytes are "one", 6 are "second". Both no ending and
  // ".-1" lead to the file with the highest number.
  for (const auto& [end, size] : {std::pair{"", 6}, {".1", 3}, {".-1", 6}}) {
    const pfaOwner opened(pfa_alloc_and_open_auto((name + end).c_str(), 0x8000, 0));
    ASSERT_TRUE(opened) << end;
    char text[10];
    int32_t got = 0;
    EXPECT_EQ(pfa_read_file(opened.get(), sizeof(text), &got, text), 0);
    EXPECT_EQ(got, size) << end;
  }
  EXPECT_EQ(pfa_alloc_and_open_auto((name + ".7").c_str(), 0x8000, 0), nullptr);
}

TEST(FileRecord, TakesAStreamThatIsOpen) {
  FILE* const stream = tmpfile();
  pfa* file = pfa_alloc_attach_stream(stream);
  ASSERT_TRUE(pfa_is_open(file));
  EXPECT_EQ(pfa_write_file(file, 3, "a\xFF\n"), 0);
  EXPECT_EQ(pfa_attach_stream(file, stream), PFA_E_NOT_ALLOWED);
  // Gives up the record but leaves the stream open, as ftell shows: it stands behind the 3 bytes
  // written, and can be attached again.
  EXPECT_EQ(pfa_discouraged_rel_from_file(&file), 0);
  EXPECT_EQ(ftell(stream), 3);
  file = pfa_alloc_attach_stream(stream);
  EXPECT_EQ(pfa_dispose(&file), 0);
  pfaScratch dir;
  dir.objectType = OBJ_TYPE_DIR;
  EXPECT_EQ(pfa_attach_stream(&dir, nullptr), PFA_E_INVALID_INPUT);
}

TEST(FileRecord, ThreadsMakeTheFirstOnesTogether) {
  std::vector<std::thread> threads;
  for (int i = 0; i < 8; i++) {
    threads.emplace_back([] {
      for (int n = 0; n < 200; n++) {
        pfa* file = nullptr;
        ASSERT_EQ(pfa_alloc_zem_file(&file), 0);
        ASSERT_EQ(pfaloc_call_F(file, PfaPathIdx), 2);
        ASSERT_EQ(pfa_free_zem_file(&file), 0);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
}

TEST(FileRecord, ArraysGoWithTheirRecords) {
  pfa** files = nullptr;
  for (int i = 0; i < 3; i++) {
    pfa* file = nullptr;
    // The second entry stays null, which pfa_free_array has to cope with.
    if (i != 1) { ASSERT_EQ(pfa_alloc_zem_file(&file), 0); }
    xar_append(&files, file);
  }
  EXPECT_EQ(pfa_free_array(&files), 0);
  EXPECT_EQ(files, nullptr);
}

TEST(FileRecord, DISABLED_TheListTellsWhatWasFreedTwice) {
  pfa_mem_debug_start();
  pfa file;
  ASSERT_EQ(pfa_put_part(&file, PFA_PART_NAME, u"bolt"), 0);
  const auto note = [&](const pfa* which, bool isNew) {
    return reportsOf([&] { pfa_mem_debug(which, isNew); });
  };
  // The calls follow one record through the list, so their order matters: unknown, entered,
  // counted, shown by name, entered twice, removed, removed twice.
  EXPECT_NE(note(&file, false).find("freeing unknown pfa"), std::string::npos);
  EXPECT_EQ(note(&file, true), "");
  EXPECT_EQ(note(nullptr, false), "pfa_mem_debug:  total of 1 pfas, 1 entries (INFO MESSAGE)\n");
  EXPECT_NE(note(nullptr, true).find(", bolt"), std::string::npos);
  EXPECT_NE(note(&file, true).find("double allocation"), std::string::npos);
  EXPECT_EQ(note(&file, false), "");
  EXPECT_NE(note(&file, false).find("freeing bolt, now bolt"), std::string::npos);
}
TEST(FileRecord, TheListTellsWhatWasFreedTwice) {  // the list exists until the process ends
  const auto child = runChild("FileRecord.DISABLED_TheListTellsWhatWasFreedTwice");
  EXPECT_EQ(child.status, 0) << child.output;
}

}  // namespace
