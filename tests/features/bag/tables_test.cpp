/*
 * Holds the item tables against the rest of the content, so that a wrong id or a forgotten price
 * shows up here and not in a player's bag. The first test loads single rows written by hand. The
 * other two open the content folder as a pack and go through its rows, one looking for names that
 * lead nowhere, the other for shops that don't sell what they are said to sell. Most faults of the
 * second test are gathered in one string, so that a run tells of them together.
 */
#include "bag/rules/items.h"
#include "core/packs.h"
#include "core/table_files.h"
#include "core/tables.h"
#include "places.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace vq
{

TEST(ItemTable, aBoxWithoutContentsIsFoundOutWhenTheTableIsLoaded)
{
    // Builds a table of one row and throws it away at once: what counts is whether loading it
    // throws.
    const auto load = [](const char* row) { Table<ItemKind>(Value{{"BOX9", Value::parse(row)}}, "item"); };
    EXPECT_NO_THROW(load(R"({"type": 60, "quality": 1, "pack": 4, "effect": {"BS1": 2}})"));
    // The same row as above without its effect, so nothing else can be the cause of the error.
    EXPECT_THROW(load(R"({"type": 60, "quality": 1, "pack": 4})"), DataError);
    // The contents are there again and just the type differs, 69 for 60. That alone must stop the
    // loading.
    EXPECT_THROW(load(R"({"type": 69, "quality": 1, "pack": 4, "effect": {"BS1": 2}})"), DataError);
}

// Every item that any table names, in whatever column, has a row, a picture and its texts.
TEST(ItemTable, whatIsNamedAnywhereExists)
{
    Packs packs;
    packs.open(inSource("content"));
    Tables tables(packs);
    const Table<ItemKind>& items = tables.get<ItemKind>();
    std::string missing;

    // The text files are merged into one object, so it doesn't matter which of them holds a text.
    Value texts = Value::object();
    for (const auto& file : std::filesystem::directory_iterator(inSource("content/texts/en")))
        if (file.path().extension() == ".json")
            texts.update(Value::parse(std::ifstream(file.path())));
    const Value pictures = Value::parse(std::ifstream(shippedPack() / "pictures.json")).at("pictures");
    auto need = [&](const std::string& item, const Value& where, const std::string& name) {
        if (!where.contains(name))
            missing += fmt::format("{}: no {}\n", item, name);
    };
    for (const auto& [id, kind] : items) {
        need(id, texts, "item_name_" + id);
        need(id, texts, "item_desc_" + id);
        for (const int way : kind.get_way_tips)
            need(id, texts, fmt::format("get_way_{}", way));
        // A row may borrow a picture through iconName; otherwise its own id is used, so PW1 needs
        // PW1_80_80.
        need(id, pictures, (kind.iconName.empty() ? id : kind.iconName) + "_80_80");
        if (kind.sell && !tables.get<ItemPrice>().find(id))
            missing += id + ": sold for nothing\n";
        const ItemPrice* price = tables.get<ItemPrice>().find(id);
        // Way 7 asks for a price in diamonds above zero. A row with no price at all fails just
        // like one with a price of 0.
        if (std::ranges::count(kind.get_way, 7) && !(price && price->D_purchase > 0))
            missing += id + ": offered without a price\n";
        // Most keys of an effect mean other things. The one called buff holds the id of a row in
        // another table, which has to exist.
        const auto buff = kind.effect.find("buff");
        if (buff != kind.effect.end() && !tables.get<ItemBuff>().find(buff->second.get<std::string>()))
            missing += id + ": no such buff\n";
        EXPECT_TRUE(kind.quality >= 1 && kind.quality <= 6) << id;
    }

    // Members that hold an item's id, or a map from ids to amounts, in which a hero may stand too.
    const Value heroes = tables.rows("hero");
    // need_item and item stand in both sets, since a table may write them as one id or as a map.
    // The type of the value decides which check applies.
    const std::set<std::string> single = {"need_item", "item_id", "item", "advance_eq_id"};
    const std::set<std::string> maps = {"item_sell",   "item_purchase", "resolve",   "reward",
                                        "reward_list", "item_list",     "need_item", "item"};
    // The item that stands for any gem only leads to where gems are sold. Nobody could open it, so no table may give
    // it.
    const auto checkGift = [&](const std::string& id, const std::string& place) {
        // An id without a row is passed over here, because this check is about gem boxes that
        // can't be used.
        const ItemKind* kind = items.find(id);
        if (kind && kind->type == ItemType::GEM_BOX && !kind->useable)
            missing += fmt::format("{} gives {}\n", place, id);
    };
    // A std::function and not auto, because the search calls itself for the inner values.
    const std::function<void(const Value&, const std::string&)> search = [&](const Value& value,
                                                                             const std::string& place) {
        // A plain number or text has nothing inside, which ends the descent.
        if (!value.is_structured())
            return;
        for (const auto& [key, inner] : value.items()) {
            if (single.contains(key) && inner.is_string() && !items.find(inner.get<std::string>()))
                missing += fmt::format("{}.{}: no item {}\n", place, key, inner.get<std::string>());
            if (key == "item" && inner.is_string())
                checkGift(inner, place);
            // The keys of effect are looked at for gifts but not required to be items, because
            // words such as buff stand among them.
            if ((maps.contains(key) || key == "effect") && inner.is_object())
                for (const auto& [id, amount] : inner.items())
                    checkGift(id, place);
            // An entry whose amount is not a number is left alone, and a hero's id is as good as
            // an item's.
            if (maps.contains(key) && inner.is_object())
                for (const auto& [id, amount] : inner.items())
                    if (amount.is_number() && !items.find(id) && !heroes.contains(id))
                        missing += fmt::format("{}.{}: no item {}\n", place, key, id);
            // The place grows with the depth, as in table.row.column, so a fault can be found from
            // its message. In an array the index serves as the key.
            search(inner, place + "." + key);
        }
    };
    for (const auto& file : std::filesystem::directory_iterator(inSource("content/tables")))
        search(tablesIn(file.path().parent_path())(file.path().stem().string()), file.path().stem());
    // Items of these four types hold other items: the effect must not be empty, its keys must be
    // items and its amounts whole numbers.
    for (const auto& [id, kind] : items)
        if (kind.type == ItemType::MRB || kind.type == ItemType::MRRB || kind.type == ItemType::GEM_BOX ||
            kind.type == ItemType::RESP) {
            EXPECT_FALSE(kind.effect.empty()) << id;
            for (const auto& [held, amount] : kind.effect)
                if (!items.find(held) || !amount.is_number_integer())
                    missing += fmt::format("{} holds no good {}\n", id, held);
        }
    // Comparing with an empty text makes a failure print the gathered list.
    EXPECT_EQ(missing, "");
}

// Who is sent to a shop for something finds it there.
TEST(ItemTable, theShopsThatAnItemNamesSellIt)
{
    // From the number of a way, as it stands in get_way and get_way_tips, to the table of the shop
    // it leads to.
    const std::map<int, const char*> shops{
        {14, "f_stonestore_item"},  {20, "daily_store_item"},     {22, "hero_store_item"}, {23, "arena_store"},
        {24, "f_store_item"},       {25, "union_war_store_item"}, {26, "isres_store"},     {27, "union_store"},
        {29, "hallow_arena_store"}, {30, "cross_arena_store"}};
    Packs packs;
    packs.open(inSource("content"));
    Tables tables(packs);
    // Each shop is turned into text once and then searched for every item, whatever column the id
    // stands in.
    std::map<int, std::string> goods;
    for (const auto& [way, table] : shops)
        goods[way] = tables.rows(table).dump();
    const auto sells = [&](int way, const std::string& id) {
        // The quotes belong to the search: without them BS1 would also be found inside BS10.
        return goods[way].find('"' + id + '"') != std::string::npos;
    };
    // A way that is not in the map above is no shop of this test and passes. A gem also passes if
    // the shop sells GEM_BOX1 in its place. The map is asked first, so sells() sees just ways that
    // have goods.
    for (const auto& [id, kind] : tables.get<ItemKind>())
        for (const auto* ways : {&kind.get_way, &kind.get_way_tips})
            for (const int way : *ways)
                EXPECT_TRUE(!shops.contains(way) || sells(way, id) ||
                            (kind.type == ItemType::GEM && sells(way, "GEM_BOX1")))
                    << id << " by way " << way;
}

}
