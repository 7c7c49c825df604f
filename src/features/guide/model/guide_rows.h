#pragma once

#include "core/tables.h"

// The tables of the two guides. docs/guide.md tells how a lesson is written.

namespace vq
{

// One thing that somebody says.
struct GuideLine {
    std::string id;      // his bust: "self", one of the story's people "10015", a hero "H31", a creep "CH11"
    std::string name;    // what his name is made from, where it isn't the same
    std::string content; // the key of his words
    std::string dir;     // he stands at the "left", or else at the right

    static void fields(auto& f)
    {
        f("id", &GuideLine::id), f("name", &GuideLine::name);
        f("content", &GuideLine::content, needed), f("dir", &GuideLine::dir);
    }
};

// A main task in one of its states.
struct Milestone {
    std::string task;
    int state = 1;
    static void fields(auto& f) { f("task", &Milestone::task, needed), f("state", &Milestone::state); }
};

// A step of the tutorial: what it waits for, and what it then does.
struct GuideRow {
    static constexpr auto table = "guide_mb";

    std::string recordId;             // its lesson, "recordId_12". After a restart a lesson begins again as a whole.
    int isRecord = 0;                 // 1: the lesson is saved when this step ends
    std::optional<Milestone> reached; // the lesson also counts as saved once the story has come so far

    std::string depend;  // it waits for its triggers from the end of that step on
    std::string follows; // it acts as soon as that step has ended; after a restart, when the city is entered
    int noInit = 0;      // 1: never the first step after a restart
    std::string unique;  // "PC": it ends as soon as it starts

    std::vector<std::string> triggerEvent;
    std::vector<Value> triggerParam;
    std::string checkMethod;
    std::vector<Value> checkParam;
    std::string action;
    Value actionParam;
    std::string tip; // a few words beside the arrow

    const std::string& predecessor() const { return follows.empty() ? depend : follows; }

    static void fields(auto& f)
    {
        f("recordId", &GuideRow::recordId, needed), f("isRecord", &GuideRow::isRecord);
        f("reached", &GuideRow::reached);
        f("depend", &GuideRow::depend), f("follows", &GuideRow::follows);
        f("noInit", &GuideRow::noInit), f("unique", &GuideRow::unique);
        f("triggerEvent", &GuideRow::triggerEvent), f("triggerParam", &GuideRow::triggerParam);
        f("checkMethod", &GuideRow::checkMethod), f("checkParam", &GuideRow::checkParam);
        f("action", &GuideRow::action), f("actionParam", &GuideRow::actionParam), f("tip", &GuideRow::tip);
    }
};

// A hint of the weak guide. Hints form chains, which lead to a last one; once that was followed, none shows again.
struct WeakRow {
    static constexpr auto table = "guide_weak";
    static constexpr int never = 9999;

    std::vector<std::string> triggerEvent; // the first is its kind
    std::vector<Value> triggerParam;       // scenes, parted by commas; a view and its tab from 1; a key and "true"
    std::string specialKey;                // it is offered only to an idle player, and again and again
    std::string checkMethod;
    std::vector<Value> checkParam;
    int open_lv = never, close_lv = never;
    std::string depend_id; // the last hint of its chain; empty for that one
    int sort = never;

    std::string action; // "clickRect" or "showGuideDlg"
    std::vector<std::string> actionParam;
    std::vector<GuideLine> text;

    static void fields(auto& f)
    {
        f("triggerEvent", &WeakRow::triggerEvent, needed), f("triggerParam", &WeakRow::triggerParam);
        f("specialKey", &WeakRow::specialKey);
        f("checkMethod", &WeakRow::checkMethod), f("checkParam", &WeakRow::checkParam);
        f("open_lv", &WeakRow::open_lv), f("close_lv", &WeakRow::close_lv);
        f("depend_id", &WeakRow::depend_id), f("sort", &WeakRow::sort);
        f("action", &WeakRow::action), f("actionParam", &WeakRow::actionParam), f("text", &WeakRow::text);
    }
};

// What the guides' tables call a view: "view_lord_main".
struct GuideViewRow {
    static constexpr auto table = "guide_view";

    std::string path;
    static void fields(auto& f) { f("path", &GuideViewRow::path, needed); }
};

// The path of a view that a table names by such an id, or by the path itself.
inline std::string viewPathOf(Tables& tables, const std::string& id)
{
    const GuideViewRow* known = tables.get<GuideViewRow>().find(id);
    return known ? known->path : id;
}

// A parameter of a row or of an event, whether it was written as a text or as a number.
inline std::string textOf(const Value& value)
{
    return value.is_string() ? value.get<std::string>() : value.dump();
}
inline int numberOf(const Value& value)
{
    return std::stoi(textOf(value));
}

}
