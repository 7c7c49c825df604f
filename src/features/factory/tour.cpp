/*
 * Walks through the factory's windows and takes pictures on the way: first a whole round of
 * combining, claiming, collecting and sending, then a short visit of another player. The steps
 * depend on each other, since a claim needs a combination that has run its time.
 */
#include "factory/model/factory_mgr.h"
#include "tour/walk.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

const Walk factory{"factory", "manufacturer", [](Visit& visit) {
                       visit.game().routes.goTo("city_diamonds");
                       visit.wait(2);
                       visit.picture("");
                       // The composition view names its rows kind_ and the kind, which is how a
                       // tap finds them.
                       visit.tap("kind_3");
                       visit.picture("short");
                       visit.tap("kind_1");
                       visit.tap("combine");
                       visit.picture("at-work");
                       // Four hours, 14400 seconds, go by so that the combination is done and the
                       // claim button shows.
                       visit.pass(4 * 3600);
                       visit.wait();
                       visit.tap("claim");
                       visit.picture("diamonds");
                       visit.wait(5);
                       visit.tapTab("DF_tips10");
                       visit.picture("gifts");
                       visit.tap("collect", 5);
                       visit.picture("collected");
                       visit.tapTab("word_synthesis");
                       visit.tap("friends", 1.5);
                       visit.picture("friends");
                       auto& search = visit.part<QETextInput>("search");
                       search.typed("Briar");
                       visit.picture("found");
                       search.typed("s");
                       visit.picture("nobody");
                       // The search narrows the list of friends, not the choice, so the gift still
                       // goes to all who are ticked.
                       visit.tap("send", 2);
                       visit.picture("sent");
                   }};

const Walk empty{"factory-empty", "lord60", [](Visit& visit) {
                     visit.game().routes.goTo("city_diamonds");
                     visit.wait(2);
                     visit.picture("");
                 }};

}

}
