// What is written comes back the same; what is damaged is refused.
#include <cmath>
#include <ctime>
#include <limits>

#include <gtest/gtest.h>

#include "engine/core/random.h"
#include "engine/io/codecs.h"
#include "engine/io/json.h"
#include "engine/io/record.h"
#include "engine/io/settings_file.h"
#include "support/temporary_folder.h"

using namespace engine;

static constexpr double INFINITE = std::numeric_limits<double>::infinity();

static Bytes bytes_of(std::string_view text) { return Bytes(text.begin(), text.end()); }

TEST(Json, Kinds_stay_apart_and_keys_in_order) {
    const char* text = R"({"z":1,"a":1.0,"m":"1","b":true,"y":null})";
    const auto value = json::parse(text);
    ASSERT_TRUE(value);
    // Equal text proves that 1 and 1.0 stay apart and that "z" still comes before "a".
    EXPECT_EQ(json::write(*value), text);
    EXPECT_TRUE(json::is_true(json::at(*value, "b")));
    for (const char* key : {"z", "a", "m", "y", "missing"}) EXPECT_FALSE(json::is_true(json::at(*value, key))) << key;
    // The text "1", a switch, null and an absent member all give the fallback: nothing is
    // converted into a number.
    for (const char* key : {"m", "b", "y", "missing"}) {
        EXPECT_EQ(json::whole(json::at(*value, key), 7), 7) << key;
        EXPECT_EQ(json::real(json::at(*value, key), 7.0), 7.0) << key;
    }
}

TEST(Json, Wholes_are_exact_to_64_bits) {
    struct Case { const char* text; bool is_whole; int64_t whole; };
    // 9007199254740993 is 2^53 + 1, which a double cannot hold, so it must not pass through one. A
    // fraction is cut towards zero, -3.9 to -3, and 2^64 - 1 is held at the largest int64_t.
    for (const Case& c : {Case{"9007199254740993", true, 9007199254740993}, {"3.0", true, 3}, {"-3.9", false, -3},
                          {"18446744073709551615", false, INT64_MAX}, {"1e300", false, to_int(1e300)}}) {
        const auto value = json::parse(c.text);
        ASSERT_TRUE(value) << c.text;
        EXPECT_EQ(json::is_whole(*value), c.is_whole) << c.text;
        EXPECT_EQ(json::whole(*value), c.whole) << c.text;
    }
}

TEST(Json, Damaged_texts_are_refused) {
    for (const char* text : {"", "{", "{\"a\":1} x", "[1,]", "\"\xff\"", "nan", "{'a':1}"})
        EXPECT_FALSE(json::parse(text)) << text;
    // Gives depth opening brackets and as many closing ones. 128 levels are the deepest the reader
    // takes unless told otherwise.
    const auto nested = [](int depth) { return std::string(size_t(depth), '[') + std::string(size_t(depth), ']'); };
    EXPECT_TRUE(json::parse(nested(128)));
    EXPECT_FALSE(json::parse(nested(129)));
    EXPECT_FALSE(json::parse(std::string(1'000'000, '[')));
    // Brackets inside a string are no nesting, and the escaped quote must not end the string
    // before the last bracket.
    EXPECT_TRUE(json::parse("\"" + std::string(200, '[') + "\\\"[\""));
}

TEST(Json, Numbers_beyond_all_bounds_are_null) {
    const auto value = json::parse(R"({"a": -1e999, "1e999": "\"1e999", "b": [1e-999, 2, 3e400]})");
    ASSERT_TRUE(value);
    // What is too large becomes null and what is too small becomes 0.0, while the same digits as a
    // key or inside a string, even after an escaped quote, stay as they are.
    EXPECT_EQ(json::write(*value), R"({"a":null,"1e999":"\"1e999","b":[0.0,2,null]})");
}

TEST(Json, Of_a_member_given_twice_the_last_value_holds_in_the_first_place) {
    const auto value = json::parse(R"({"a": 1, "b": {"c": 2}, "a": [3]})");
    ASSERT_TRUE(value);
    EXPECT_EQ(json::write(*value), R"({"a":[3],"b":{"c":2}})");
}

TEST(Json, Reads_a_long_record_as_fast_as_a_long_list) {
    std::string text = "{";
    for (int i = 0; i < 200'000; ++i) text += "\"match-" + std::to_string(i) + "\":1,";
    // The last comma gives way to the closing brace.
    text.back() = '}';
    const std::clock_t start = std::clock();  // the processor's time: the machine may have other work
    EXPECT_EQ(json::parse(text)->size(), 200'000u);
    EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);  // a minute, were each member looked for among the others
}

TEST(Json, Writes_what_any_reader_takes) {
    // The stray byte comes out as the three bytes of U+FFFD, so that the text is sound UTF-8.
    EXPECT_EQ(json::write(Json{{"a", INFINITE}, {"b", "x\xff"}}), "{\"a\":null,\"b\":\"x\xef\xbf\xbd\"}");
}

TEST(SettingsFile, Values_come_back_with_their_kind) {
    SettingsFile file;
    const Json values[] = {true,
                           1,
                           1.0,
                           -0.1,
                           INFINITE,
                           -INFINITE,
                           "a = \"b\"\n[c]",
                           "",
                           nullptr,
                           Json::array({1, 2.0, "x"}),
                           {{"nested", {{"deep", 1.0}}}},
                           9007199254740993};
    int number = 0;
    // The position in values becomes the key: "0" holds the switch, "1" the whole number and "2"
    // the real that are asked for by name further down.
    for (const Json& value : values) file.set("kinds", std::to_string(number++), value);
    // One text serves as section, key and value at once, so the marks of the format must be quoted
    // in all three places.
    for (const char* name : {"", "a=b", "[x]", "한글", "with \"marks\"", " blank "}) file.set(name, name, name);

    SettingsFile again;
    ASSERT_EQ(again.parse(file.write()), Error::ok);
    EXPECT_EQ(again.write(), file.write());
    for (int i = 0; i < number; ++i) {
        const Json* value = again.find("kinds", std::to_string(i));
        ASSERT_TRUE(value) << i;
        EXPECT_EQ(*value, values[i]) << i;
        // Json takes 1 and 1.0 for equal, so the kind has to be compared on its own.
        EXPECT_EQ(value->is_number_float(), values[i].is_number_float()) << i;
    }
    for (const char* name : {"", "a=b", "[x]", "한글", "with \"marks\"", " blank "})
        EXPECT_EQ(again.text(name, name), name);
    EXPECT_EQ(again.whole("kinds", "2", 7), 7) << "a real is no whole number";
    EXPECT_EQ(again.real("kinds", "1", 7), 1.0);
    EXPECT_EQ(again.real("kinds", "0", 7), 7.0) << "a switch is no number";
    // The line itself is accepted; the fallback comes in when the value is asked for as a number.
    ASSERT_EQ(again.parse("[audio]\nvolume=nan\n"), Error::ok);
    EXPECT_EQ(again.real("audio", "volume", 1), 1.0) << "nor is what is none";
}

TEST(SettingsFile, What_others_wrote_survives) {
    const TemporaryFolder folder;
    const auto path = files::user_path("game.cfg");
    SettingsFile file;
    EXPECT_EQ(file.load(path), Error::not_found);
    // Blanks around the equals sign, a carriage return and an empty line, as other programs may
    // leave them, must not stop the reading.
    ASSERT_EQ(files::write_whole(path, "[other]\nkept = 1\r\n\n[mine]\nkey=0.5\nolder=2\n"), Error::ok);
    ASSERT_EQ(file.load(path), Error::ok);
    // The value changes its kind as well, from a real to a switch; its neighbours must outlive the
    // rewriting.
    file.set("mine", "key", false);
    ASSERT_EQ(file.save(path), Error::ok);
    ASSERT_EQ(file.load(path), Error::ok);
    EXPECT_EQ(file.whole("other", "kept", 0), 1);
    EXPECT_EQ(file.whole("mine", "older", 0), 2);
    EXPECT_EQ(file.boolean("mine", "key", true), false);
}

TEST(SettingsFile, Damage_is_told) {
    // In order: a key before any section, an unclosed header, text after a header, no equals sign,
    // no value, a bare word, an unclosed quote, an unclosed object and a binary file. The last is
    // split in two because the E would otherwise be read as part of the hexadecimal escape.
    for (const char* text :
         {"key=1", "[a", "[a] b", "[a]\nkey", "[a]\nkey=", "[a]\nkey=word", "[a]\n\"key=1", "[a]\nkey={\"b\":1",
          "\x7f"
          "ELF"}) {
        SettingsFile file;
        // Gives the parse something to drop: after a failure neither the old values nor those read
        // so far remain.
        file.set("old", "old", 1);
        EXPECT_EQ(file.parse(text), Error::corrupt) << text;
        EXPECT_TRUE(file.sections().empty()) << text;
    }
}

static Value sample_value() {
    Record inner;
    // The whole number 3 and the text "3" are two different keys, and must both come back.
    inner[int64_t(3)] = -1;
    inner["3"] = 0.1;
    // 0.1 has no exact float while 1.5 and -2.0 have one, so both kinds of vector are covered,
    // along with infinity.
    inner["at"] = DVec3(INFINITE, 0.1, -0.0);
    inner["short at"] = DVec3(1.5, -2.0, 0.0);
    inner["frame"] = Transform(turn_y(1.0), Vec3(1, 2, 3));
    Record outer;
    outer["inner"] = inner;
    outer["list"] =
        List{Value(), true, false, INT64_MIN, INT64_MAX, 0, 1e300, 1.5, "text \0 more", "", List{}, Record{}};
    return outer;
}

TEST(BinaryRecord, Comes_back_the_same) {
    const Value value = sample_value();
    const auto again = decode(encode(value));
    ASSERT_TRUE(again);
    EXPECT_TRUE(*again == value);
    // Element 5 is the plain 0, which must come back as a whole number and not as false or 0.0.
    EXPECT_TRUE(again->record().at("list").list()[5].is<int64_t>());
    // Without this difference the comparison above would not notice a whole number that came back
    // as a real.
    EXPECT_FALSE(Value(1) == Value(1.0));
}

TEST(BinaryRecord, Damage_is_refused) {
    const Bytes sound = encode(sample_value());
    // Cutting the bytes at each length in turn shows that no beginning of a record passes for a
    // whole one.
    for (size_t length = 0; length < sound.size(); ++length) {
        EXPECT_FALSE(decode(Bytes(sound.begin(), sound.begin() + long(length)))) << length;
    }
    Bytes longer = sound;
    longer.push_back(0);
    EXPECT_FALSE(decode(longer));
    EXPECT_FALSE(decode(Bytes{1, 10, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff, 0x7f, 0}))
        << "a list longer than all memory";
    EXPECT_FALSE(decode(Bytes{1, 11, 2, 3, 2, 0, 3, 2, 0})) << "a key that comes twice";
    Value deep;
    // 65 lists, one inside the other, are one too many for decode; the list within, 64 deep, is
    // still taken.
    for (int i = 0; i < 65; ++i) deep = List{deep};
    EXPECT_FALSE(decode(encode(deep)));
    EXPECT_TRUE(decode(encode(deep.list()[0])));
}

TEST(Codecs, Sha256_of_slices) {
    EXPECT_EQ(sha256_hex("abc"), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    Sha256 hash;
    // Feeding the text in two slices must give the same sum as feeding it at once.
    hash.add(reinterpret_cast<const uint8_t*>("a"), 1);
    hash.add(reinterpret_cast<const uint8_t*>("bc"), 2);
    EXPECT_EQ(hash.finish(), sha256_hex("abc"));
}

TEST(Codecs, Gzip_comes_back_and_keeps_its_limit) {
    Random random(1);
    // The sizes surround 65536, where lengths of 16 bits run out; a stored block of deflate holds
    // 65535 bytes at the utmost.
    for (size_t size : {0, 1, 65'535, 65'536, 65'537, 1'000'000}) {
        // Noise hardly shrinks and zeros shrink to almost nothing, so both ways of packing are
        // tried at each size.
        Bytes noise(size), zeros(size);
        for (uint8_t& byte : noise) byte = uint8_t(random.next());
        for (const Bytes& data : {noise, zeros}) {
            const Bytes packed = gzip(data);
            EXPECT_EQ(gunzip(packed, size), data) << size;
            // The limit counts unpacked bytes and may be reached but not passed. Size 0 is left
            // out since 0 - 1 would wrap round to the largest size_t.
            EXPECT_TRUE(size == 0 || !gunzip(packed, size - 1)) << size;
            // A missing last byte and one too many are both refused, so the packed data must end
            // exactly where the stream does.
            EXPECT_FALSE(gunzip(Bytes(packed.begin(), packed.end() - 1), size)) << size;
            Bytes longer = packed;
            longer.push_back(0);
            EXPECT_FALSE(gunzip(longer, size)) << size;
        }
    }
    EXPECT_FALSE(gunzip({}, 10));
}

TEST(Codecs, Base64) {
    // The last pair uses the two signs that are neither letter nor digit: its bits fall into the
    // groups 62, 63, 63 and 62.
    for (const auto& [plain, coded] : std::vector<std::pair<std::string, std::string>>{
             {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {"\xfb\xff\xfe", "+//+"}}) {
        EXPECT_EQ(base64(bytes_of(plain)), coded);
        EXPECT_EQ(from_base64(coded), bytes_of(plain)) << coded;
    }
    // "Zh==" differs from "Zg==" in bits that belong to no byte. Refusing it leaves one spelling
    // for each content; the alphabet with - and _ is refused as well.
    for (const char* text : {"Zg", "Zg=", "Zh==", "Zm=v", "====", " Zm9v", "Zm9v\n", "Zm-_", "Zm9vZ"})
        EXPECT_FALSE(from_base64(text)) << text;
}
