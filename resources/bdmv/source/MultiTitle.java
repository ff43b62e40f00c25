import java.awt.Color;
import java.awt.Graphics;
import java.awt.Image;
import java.util.ArrayList;
import java.util.List;

import org.bluray.ui.event.HRcEvent;

// A button for each title, below each other, on as many pages as it takes. After a title the menu comes back.
public class MultiTitle extends Menu {
    // A place on the page, with its picture as it is and as it is when chosen.
    private class Button {
        final Image normal;
        final Image selected;
        int x;
        int y;

        Button(String name) throws InterruptedException {
            normal = readPicture(name + "_normal");
            selected = readPicture(name + "_selected");
        }

        int width() {
            return normal.getWidth(null);
        }

        int height() {
            return normal.getHeight(null);
        }

        void draw(Graphics g, boolean isChosen) {
            g.drawImage(isChosen && selected != null ? selected : normal, x, y, null);
            if (!isChosen)
                return;
            g.setColor(color);
            for (int i = 0; i < FRAME; i++)
                g.drawRect(x + i, y + i, width() - 2 * i - 1, height() - 2 * i - 1);
        }
    }

    private static final int FRAME = 4;

    private int titleCount;
    private List firstItems;                     // of each title, in the playlist
    private List titleButtons = new ArrayList(); // of this page
    private Button previous;
    private Button next;

    private int rowX;
    private int rowY;
    private int gap;
    private int rowsOfPage;
    private Color color = Color.white;

    private int page;
    private int chosen; // counts the titles of the page, then "Next", then "Previous"

    protected void load() throws Exception {
        titleCount = numberAt(readLines("titles.txt"), 0);
        firstItems = readLines("playitems.txt");
        List layout = readLines("titlepos.txt");
        rowX = numberAt(layout, 0);
        rowY = numberAt(layout, 1);
        gap = numberAt(layout, 2);
        rowsOfPage = numberAt(layout, 3);
        color = new Color(Integer.parseInt((String) layout.get(4), 16));
        loadTitleButtons();
        loadPageButtons();
    }

    // Players have little memory: only those of this page.
    private void loadTitleButtons() throws InterruptedException {
        List buttons = new ArrayList();
        int y = rowY;
        for (int i = 0; i < countTitles(); i++) {
            Button button = new Button("Button" + (firstTitle() + i));
            button.x = rowX;
            button.y = y;
            y += button.height() + gap;
            buttons.add(button);
        }
        titleButtons = buttons;
    }

    private void loadPageButtons() throws Exception {
        List places = readLines("navipos.txt");
        if (places.isEmpty())
            return;
        previous = new Button("Previous");
        previous.x = numberAt(places, 0);
        previous.y = numberAt(places, 1);
        next = new Button("Next");
        next.x = numberAt(places, 2);
        next.y = numberAt(places, 3);
    }

    private int firstTitle() {
        return page * rowsOfPage;
    }

    private int countTitles() {
        return Math.min(rowsOfPage, titleCount - firstTitle());
    }

    private boolean hasNext() {
        return firstTitle() + countTitles() < titleCount;
    }

    private int countButtons() {
        return countTitles() + (hasNext() ? 1 : 0) + (page > 0 ? 1 : 0);
    }

    private boolean isNextChosen() {
        return hasNext() && chosen == countTitles();
    }

    private boolean isPreviousChosen() {
        return chosen >= countTitles() && !isNextChosen();
    }

    protected void draw(Graphics g) {
        for (int i = 0; i < titleButtons.size(); i++)
            ((Button) titleButtons.get(i)).draw(g, i == chosen);
        if (hasNext())
            next.draw(g, isNextChosen());
        if (page > 0)
            previous.draw(g, isPreviousChosen());
    }

    protected void press(int key) {
        int count = countButtons();
        boolean isBetweenPages = chosen >= countTitles() && count == countTitles() + 2;
        if (isBetweenPages && (key == HRcEvent.VK_LEFT || key == HRcEvent.VK_RIGHT))
            chosen = key == HRcEvent.VK_LEFT ? count - 1 : count - 2; // they stand beside each other
        else if (key == HRcEvent.VK_DOWN || key == HRcEvent.VK_RIGHT)
            chosen = (chosen + 1) % count;
        else if (key == HRcEvent.VK_UP || key == HRcEvent.VK_LEFT)
            chosen = (chosen + count - 1) % count;
        else if (key == HRcEvent.VK_ENTER)
            enter();
    }

    private void enter() {
        if (chosen >= countTitles()) {
            page += isNextChosen() ? 1 : -1;
            chosen = 0;
            try {
                loadTitleButtons();
            } catch (InterruptedException e) {
                e.printStackTrace();
            }
            return;
        }
        int title = firstTitle() + chosen;
        boolean isLast = title + 1 == titleCount;
        play(numberAt(firstItems, title), isLast ? TO_THE_END : numberAt(firstItems, title + 1));
    }
}
