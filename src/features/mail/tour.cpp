/*
 * Walks through the mail window as a player would and names a picture at each stop: shelves,
 * letters, deleting, talks, the friends page and feedback. The steps build on each other, since
 * each tap needs the row or button that an earlier one brought up. Rows are addressed by the keys
 * that the mail window gives them, so a new order of its shelves changes what "shelf1" or "shelf5"
 * opens.
 */
#include "mail/model/mail_mgr.h"
#include "tour/walk.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

void write(Visit& visit, const std::string& words)
{
    visit.part<QETextInput>("words_input").setText(words);
    visit.tap("send");
}

const Walk mail{"mail", "correspondent", [](Visit& visit) {
                    visit.tap("reduceMore");
                    visit.tap("mail");
                    visit.picture("shelves");
                    visit.tap("letters/shelf1");
                    visit.picture("empty");
                    visit.tap("letters/shelf5");
                    visit.picture("letters");
                    visit.tap("letters/1");
                    visit.picture("letter");
                    // Once the things are out, the window goes on by itself to the next letter
                    // that holds some.
                    visit.tap("take", 1.5);
                    visit.picture("things");
                    visit.tapAt({20, 300}, 2);
                    visit.picture("next-letter");
                    // Back to the emptied letter: one that still holds things can't be deleted.
                    visit.tap("letters/1");
                    visit.tap("delete");
                    visit.picture("delete");
                    visit.tap("btn_msgbox_confirm");
                    visit.tap("letters/edit");
                    visit.picture("edit");
                    // Only one shelf is open at a time, so this also closes the system letters and
                    // ends their editing.
                    visit.tap("letters/shelf0");
                    visit.tap("letters/100_1");
                    write(visit, "Hello! How do you win against that gate?");
                    visit.picture("talk");
                    visit.pass(1800);
                    visit.wait();
                    visit.picture("answer");
                    visit.tap("letters/shelf2");
                    visit.picture("friends");
                    visit.tap("friends/0");
                    visit.picture("new-talk");
                    visit.tap("letters/shelf3");
                    visit.tap("letters/GM3");
                    write(visit, "Could the sheep have names?");
                    visit.pass(600);
                    visit.wait();
                    visit.picture("game-master");
                    visit.tidy();
                    // Opens the window with an addressee, as other parts of the game do, and so
                    // lands directly in the talk.
                    visit.get<MailMgr>().writeTo({.id = "100_1", .fname = "Dorothea Dunmoor"});
                    visit.wait(1.5);
                    visit.picture("from-elsewhere");
                }};

}

}
